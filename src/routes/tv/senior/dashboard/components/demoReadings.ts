/*
 * Builds a week of made-up readings for six kinds of vital sign. Each kind has seven plain values
 * and a function that spreads a value over the fields of a reading. The dates are counted back
 * from the present day on each call, so the week stays current.
 */
import { midnightDaysAgo } from '#lib/multi/utils/days.ts';
import type { VitalReading, VitalType } from '#stores/records/types.ts';
import type { ReadingsByKind } from './vitalCards.ts';

/**
 * `day` is the value's index, 0 for the oldest; oxygen uses it to let the pulse climb from 70 to
 * 76.
 */
type Fields = (value: number, day: number) => Partial<VitalReading>;

/** One value a day, the oldest first. */
const week: [VitalType, number[], Fields][] = [
  ['blood-sugar-glucose', [95, 88, 102, 91, 85, 97, 90], (glucose) => ({ glucose, mealContext: 'fasting' })],
  ['heart-rate-pulse', [72, 68, 75, 70, 78, 65, 73], (heartRate) => ({ heartRate })],
  [
    'blood-pressure-pulse',
    [120, 118, 125, 115, 122, 119, 121],
    (systolic) => ({ systolic, diastolic: systolic - 40, pulse: 72 })
  ],
  ['body-temperature', [36.6, 36.8, 36.5, 37, 36.7, 36.4, 36.9], (temperature) => ({ temperature, unit: 'celsius' })],
  ['oxygen-saturation', [98, 97, 99, 96, 98, 97, 99], (spo2, day) => ({ spo2, pulse: 70 + day })],
  ['weight', [70, 69.5, 70.2, 69.8, 70.5, 69.3, 70.1], (weight) => ({ weight, unit: 'kg' })]
];

/** What shines through behind the words of an empty dashboard. */
export function createDemoReadings(): ReadingsByKind {
  // Index 0 lies six days back and index 6 is today. The reversal then puts the newest first, as
  // `ReadingsByKind` demands.
  return Object.fromEntries(
    week.map(([type, values, fields]) => [
      type,
      values.map((value, day) => ({ type, measuredAt: midnightDaysAgo(6 - day), ...fields(value, day) })).reverse()
    ])
  );
}

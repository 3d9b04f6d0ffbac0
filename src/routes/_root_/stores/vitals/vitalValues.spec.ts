/*
 * Pins down how readings are worded, judged and averaged, and which meal context belongs to an
 * hour. Small builders make the readings, and the tables run them through the real functions, so
 * the limits, the conversion of units and the handling of zeros are tested together.
 */
import { expect, test } from 'vitest';
import type { VitalReading } from '../records/types.ts';
import { mealContextForHour } from './vitalStatus.ts';
import { averageValue, comparableReadings, formatVitalValue, readingStatus } from './vitalValues.ts';

/**
 * The cast lets a case name just the fields it needs; the others are undefined at run time.
 */
const aReading = (fields: Partial<VitalReading>) => fields as VitalReading;
const pressure = (systolic: number, diastolic: number) =>
  aReading({ type: 'blood-pressure-pulse', systolic, diastolic, pulse: 72 });
const sugar = (glucose: number, mealContext: string) => aReading({ type: 'blood-sugar-glucose', glucose, mealContext });
const heart = (heartRate: number) => aReading({ type: 'heart-rate-pulse', heartRate });
const warmth = (temperature: number, unit = 'celsius') => aReading({ type: 'body-temperature', temperature, unit });
const oxygen = (spo2: number) => aReading({ type: 'oxygen-saturation', spo2 });
const custom = (label: string, value: number, unit: string) => aReading({ type: 'other', label, value, unit });

// The rows sit on and beside the limits: 120 is Regular, 121 Elevated. A zero diastolic prints as
// "--" and leaves the verdict to the systolic, while a custom zero is a real value. Low is red for
// oxygen but blue elsewhere.
test.each([
  [pressure(120, 80), false, '120/80 mmHg (72 bpm)', 'Regular green'],
  [pressure(121, 55), false, '121/55 mmHg (72 bpm)', 'Elevated yellow'],
  [pressure(110, 90), false, '110/90 mmHg (72 bpm)', 'High red'],
  [pressure(90, 60), false, '90/60 mmHg (72 bpm)', 'Regular green'],
  [pressure(89, 60), false, '89/60 mmHg (72 bpm)', 'Low blue'],
  [pressure(110, 0), false, '110/-- mmHg (72 bpm)', 'Regular green'],
  [sugar(69, 'post-meal'), false, '69 mg/dL', 'Low blue'],
  [sugar(126, 'other'), false, '126 mg/dL', 'High red'],
  [sugar(126, 'post-meal'), false, '126 mg/dL', 'Normal green'],
  [sugar(140, 'post-meal'), false, '140 mg/dL', 'Elevated yellow'],
  [heart(100), false, '100 bpm', 'Regular green'],
  [heart(0), false, '-- bpm', undefined],
  [warmth(36), false, '36 °C', 'Low blue'],
  [warmth(37.2), true, '99 °F', 'Elevated yellow'],
  [warmth(100.4, 'fahrenheit'), false, '38 °C', 'High red'],
  [warmth(0), true, '-- °F', undefined],
  [oxygen(89), false, '89%', 'Low red'],
  [oxygen(90), false, '90%', 'Slightly Low yellow'],
  [aReading({ type: 'weight', weight: 166, unit: 'lbs' }), false, '75 kg', undefined],
  [custom('Pain', 0, 'points'), true, '0 points', undefined]
])('%j (imperial: %s) reads "%s", %s', (reading, isImperial, text, badge) => {
  const status = readingStatus(reading, isImperial);
  // Without a status the second item stays undefined, as rows without a badge expect.
  expect([formatVitalValue(reading, isImperial), status && `${status.text} ${status.color}`]).toEqual([text, badge]);
});

// Zeros are left out of the heart rates: 120 and 121 average 120.5, rounded to 121. In the custom
// case the first reading sets label and unit, so 90 and the real 0 remain and give 45.
test.each([
  [[heart(120), heart(0), heart(121)], 'heartRate', 121],
  [[warmth(37), warmth(37.1)], 'temperature', 37.1],
  [
    [custom('Waist', 90, 'cm'), custom('LDL', 190, 'cm'), custom('Waist', 35, 'in'), custom('Waist', 0, 'cm')],
    'value',
    45
  ],
  [[heart(0)], 'heartRate', null]
] as const)('the average of %j is its %s %s', (readings, field, average) => {
  // The spread makes a mutable array of the readonly tuple that "as const" yields.
  expect(averageValue(comparableReadings([...readings]), field, false)).toBe(average);
});

// Both sides of an end are tried: 3 is still bedtime, 4 already fasting.
test.each([
  [3, 'bedtime'],
  [4, 'fasting'],
  [10, 'post-meal'],
  [11, 'pre-meal'],
  [20, 'post-meal'],
  [21, 'bedtime']
])('blood sugar at %d o’clock is %s', (hour, context) => {
  expect(mealContextForHour(hour)).toBe(context);
});

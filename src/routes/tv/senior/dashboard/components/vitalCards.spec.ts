/*
 * Checks the word a reading gets on its card, and the order, length and units of the weight chart.
 */
import { expect, test } from 'vitest';
import type { VitalReading } from '#stores/records/types.ts';
import { statusOf, weightTrendOf } from './vitalCards.ts';

/**
 * Months count from 0, so this is the fifth of March, which the chart labels "05/03".
 */
const aReading = (fields: Partial<VitalReading>) => ({ measuredAt: new Date(2026, 2, 5), ...fields }) as VitalReading;

// The cases sit on or near the limits. One high figure of a blood pressure is enough, the same
// glucose is judged by its meal, and a zero is no measurement. Celsius readings must keep their
// status though the TV shows Fahrenheit.
test.each<[Partial<VitalReading>, string]>([
  [{ type: 'blood-pressure-pulse', systolic: 118, diastolic: 110 }, 'High'],
  [{ type: 'blood-pressure-pulse', systolic: 130, diastolic: 85 }, 'Elevated'],
  [{ type: 'blood-pressure-pulse', systolic: 120, diastolic: 80 }, 'Normal'],
  [{ type: 'blood-sugar-glucose', glucose: 150, mealContext: 'post-meal' }, 'Elevated'],
  [{ type: 'blood-sugar-glucose', glucose: 150, mealContext: 'fasting' }, 'High'],
  [{ type: 'heart-rate-pulse', heartRate: 100 }, 'Normal'],
  [{ type: 'heart-rate-pulse', heartRate: 0 }, 'No data'],
  [{ type: 'body-temperature', temperature: 37.5, unit: 'celsius' }, 'Elevated'],
  [{ type: 'body-temperature', temperature: 38, unit: 'celsius' }, 'High']
])('%o is "%s" on a TV that shows Fahrenheit', (fields, word) => {
  expect(statusOf(aReading(fields), true)).toBe(word);
});

// Of twelve readings the two oldest fall away. The newest is in kg, so the 154 lbs before it must
// come out as 70.
test('the newest ten weights stand oldest first, in the unit of the newest', () => {
  const kilograms = Array.from({ length: 10 }, () => aReading({ weight: 69.5, unit: 'kg' }));
  const { labels, series } = weightTrendOf([
    aReading({ weight: 70.2, unit: 'kg' }),
    aReading({ weight: 154, unit: 'lbs' }),
    ...kilograms
  ]);
  expect(labels).toEqual(Array(10).fill('05/03'));
  expect(series[0]!.values.slice(-3)).toEqual([69.5, 70, 70.2]);
});

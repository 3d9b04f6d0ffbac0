import { expect, test } from 'vitest';
import type { VitalReading, VitalType } from '#stores/records/types.ts';
import { describeTrend } from './trend.ts';

const waist = (value: number) => ({ label: 'Waist', unit: 'cm', value });
const rates = (...values: number[]) => values.map((heartRate) => ({ heartRate }));

test.each<[VitalType, Partial<VitalReading>[], object, string]>([
  [
    'heart-rate-pulse',
    rates(61, 0, 62, 63, 64, 65, 66, 67, 100),
    { 'Heart Rate': [67, 66, 65, 64, 63, 62, 61] },
    '69 bpm'
  ],
  [
    'oxygen-saturation',
    [
      { spo2: 94, pulse: 0 },
      { spo2: 97, pulse: 70 }
    ],
    { SpO2: [97, 94], Pulse: [70, null] },
    '96%'
  ],
  ['body-temperature', [{ temperature: 98.6, unit: 'fahrenheit' }], { Temperature: [37] }, '37.0 °C'],
  ['other', [waist(90), { label: 'Cholesterol', unit: 'mg/dL', value: 210 }, waist(93)], { Waist: [93, 90] }, '92 cm']
])('the chart and the average of %s', (type, values, charted, average) => {
  const readings = values.map((one) => ({ ...one, type, measuredAt: new Date() }) as VitalReading);
  const { series, averages } = describeTrend(type, readings, false);
  expect(Object.fromEntries(series.map(({ name, values }) => [name, values]))).toEqual(charted);
  expect(averages.map(({ value, unit }) => value + unit)).toEqual([average]);
});

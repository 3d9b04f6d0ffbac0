import type { VitalReading } from '#stores/records/types.ts';
import type { VitalField } from '#stores/vitals/vitalKinds.ts';
import { averageValue, shownValue } from '#stores/vitals/vitalValues.ts';
import { seriesColors } from '#ui/charts/chart.ts';

/* Pressure and sugar are shown in the same units to everybody. A value that wasn't measured is in no figure. */

export const valuesOf = (readings: VitalReading[], field: VitalField): (number | null)[] =>
  readings.map((reading) => shownValue(reading, field, false));

function extreme(pick: (...values: number[]) => number, readings: VitalReading[]): number | null {
  const values = valuesOf(readings, 'glucose').filter((value) => value !== null);
  return values.length ? pick(...values) : null;
}

export const trends = {
  pressure: {
    emoji: '💧',
    iconClass: 'icon-heartbeat-duotone',
    title: 'Blood Pressure',
    unit: 'mmHg',
    lines: [
      { name: 'SYS', field: 'systolic', ...seriesColors.sys },
      { name: 'DIA', field: 'diastolic', ...seriesColors.dia }
    ],
    figuresOf: (readings: VitalReading[]) => ({
      'Avg SYS': averageValue(readings, 'systolic', false),
      'Avg DIA': averageValue(readings, 'diastolic', false)
    })
  },
  glucose: {
    emoji: '🩸',
    iconClass: 'icon-drop-duotone',
    title: 'Blood Glucose',
    unit: 'mg/dL',
    lines: [{ name: 'Glucose', field: 'glucose', ...seriesColors.glucose }],
    figuresOf: (readings: VitalReading[]) => ({
      Avg: averageValue(readings, 'glucose', false),
      Peak: extreme(Math.max, readings),
      Low: extreme(Math.min, readings)
    })
  }
} as const;

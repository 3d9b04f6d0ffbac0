/*
 * Describes the dashboard's vital cards and turns stored readings into what they show: a status
 * word and the labels and curves of a chart. Readings come in newest first, while charts run from
 * oldest to newest, so both trend functions cut and turn the list before they read values from it.
 * Weight has a trend of its own, because its readings may mix units.
 */
import type { VitalReading, VitalType } from '#stores/records/types.ts';
import { convertWeight } from '#stores/vitals/units.ts';
import type { VitalField } from '#stores/vitals/vitalKinds.ts';
import { formatDayAndMonth, readingStatus, shownValue } from '#stores/vitals/vitalValues.ts';
import type { Series } from '#ui/charts/chart.ts';

/** Newest first. A kind that has not reported yet is absent. */
export type ReadingsByKind = Partial<Record<VitalType, VitalReading[]>>;

/**
 * One line of a chart: the field it reads from each reading, with its name and colour.
 */
interface Curve {
  field: VitalField;
  name: string;
  color: string;
}

export interface VitalCardKind {
  type: VitalType;
  label: string;
  iconClass: string;
  iconColor: string;
  /** The ground of the icon and of the status. */
  iconBg: string;
  /**
   * A function, since the temperature's unit depends on the TV's setting; the other cards ignore
   * the argument.
   */
  unit: (isFahrenheit: boolean) => string;
  /** The first is the figure; a second one stands beside it. */
  curves: [Curve, Curve?];
}

export const vitalCards: VitalCardKind[] = [
  {
    type: 'blood-sugar-glucose',
    label: 'Blood Sugar',
    iconClass: 'tovira-icon-tv-blood-sugar',
    iconColor: '#E9A64E',
    iconBg: '#593709',
    unit: () => 'mg / dL',
    curves: [{ field: 'glucose', name: 'Glucose', color: '#F5B057' }]
  },
  {
    type: 'heart-rate-pulse',
    label: 'Heart Rate',
    iconClass: 'tovira-icon-tv-heart-rate',
    iconColor: '#D17E81',
    iconBg: '#161616',
    unit: () => 'bpm',
    curves: [{ field: 'heartRate', name: 'Heart Rate', color: '#D17E81' }]
  },
  {
    type: 'blood-pressure-pulse',
    label: 'Blood Pressure',
    iconClass: 'tovira-icon-tv-blood-pressure',
    iconColor: '#4FA0A7',
    iconBg: '#004248',
    unit: () => 'mmhg',
    curves: [
      { field: 'systolic', name: 'SYS', color: '#4FA0A7' },
      { field: 'diastolic', name: 'DIA', color: '#2dd4bf' }
    ]
  },
  {
    type: 'body-temperature',
    label: 'Body Temperature',
    iconClass: 'tovira-icon-tv-body-temperature',
    iconColor: '#FF7F7F',
    iconBg: '#590909',
    unit: (isFahrenheit) => (isFahrenheit ? '°F' : '°C'),
    curves: [{ field: 'temperature', name: 'Temperature', color: '#FF7F7F' }]
  }
];

/**
 * Apart from the cards above, whose list has no entry for oxygen.
 */
export const oxygenCurves: Curve[] = [
  { field: 'spo2', name: 'SpO2', color: '#f97316' },
  { field: 'pulse', name: 'Pulse', color: '#E497A2' }
];

/** The phone's rules in the TV's words. */
export function statusOf(reading: VitalReading | undefined, isFahrenheit: boolean): string {
  const word = reading && readingStatus(reading, isFahrenheit)?.text;
  // "No data" covers both a missing reading and one for which no status is found. Words other than
  // "Regular" pass unchanged.
  return word === 'Regular' ? 'Normal' : (word ?? 'No data');
}

type ChartValues = { labels: string[]; series: Series[] };

/**
 * The cut must come first, or the oldest would be kept. It also makes a copy, so the reversal
 * leaves the caller's list in its order.
 */
const newestInTimeOrder = (readings: VitalReading[], count: number) => readings.slice(0, count).reverse();
const labelsOf = (readings: VitalReading[]) => readings.map(({ measuredAt }) => formatDayAndMonth(measuredAt));

/**
 * Takes undefined among the curves, so a card's pair can be passed as it is when the second is
 * absent.
 */
export function trendOf(readings: VitalReading[], curves: (Curve | undefined)[], isFahrenheit = false): ChartValues {
  const shown = newestInTimeOrder(readings, 7);
  const series = curves
    .filter((curve) => !!curve)
    .map(({ field, name, color }) => ({
      name,
      color,
      values: shown.map((one) => shownValue(one, field, isFahrenheit))
    }));
  // Labels and values come from the same list, so a label and the value at its index belong to one
  // reading.
  return { labels: labelsOf(shown), series };
}

/** All in the unit of the newest, or 70 kg would stand beside 154 lbs. */
export function weightTrendOf(readings: VitalReading[]): ChartValues {
  const shown = newestInTimeOrder(readings, 10);
  // Without readings the unit falls back to kg, and labels and values are both empty.
  const target = readings[0]?.unit ?? 'kg';
  // A reading without a unit is taken to be in the target unit already. A missing or zero weight
  // becomes null instead of being left out, which keeps the later values under their own labels.
  const values = shown.map(({ weight, unit = target }) =>
    weight ? (unit === target ? weight : convertWeight(weight, unit, target)) : null
  );
  return { labels: labelsOf(shown), series: [{ name: 'Weight', color: '#22c55e', values }] };
}

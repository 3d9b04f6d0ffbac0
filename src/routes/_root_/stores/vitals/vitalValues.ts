import { twoDigits } from '#lib/multi/utils/time.ts';
import type { Hue } from '#ui/theme/look.ts';
import { subjectClock } from '../records/clocks.ts';
import { toMillis } from '../records/times.ts';
import type { Time, VitalReading } from '../records/types.ts';
import { round } from './units.ts';
import { vitalKinds, vitalMeasures, type VitalField } from './vitalKinds.ts';
import { bloodPressureStatus, vitalStatusColors, type VitalStatus } from './vitalStatus.ts';

/* The numbers of readings as people see them: in their own units, and with nothing where nothing was measured. */

/** Null for a value that is missing. Records fill those with 0, which only a custom measurement can really be. */
export function shownValue(reading: VitalReading | undefined, field: VitalField, isImperial: boolean): number | null {
  const value = reading?.[field];
  if (!reading || value === undefined || !Number.isFinite(value) || (value === 0 && field !== 'value')) return null;
  return vitalMeasures[field].convert?.(value, reading.unit, isImperial) ?? value;
}

export const valueText = (reading: VitalReading | undefined, field: VitalField, isImperial: boolean): string =>
  String(shownValue(reading, field, isImperial) ?? '--');

export function shownUnit(reading: VitalReading | undefined, field: VitalField, isImperial: boolean): string {
  const { unit, imperialUnit = unit } = vitalMeasures[field];
  if (field === 'value') return reading?.unit ?? '';
  return isImperial ? imperialUnit : unit;
}

/** Of one value on its own; none for a missing one, a weight or a custom measurement. */
export function valueStatus(
  reading: VitalReading | undefined,
  field: VitalField,
  isImperial: boolean
): VitalStatus | undefined {
  const value = shownValue(reading, field, isImperial);
  return reading && value !== null ? vitalMeasures[field].status?.(value, reading, isImperial) : undefined;
}

/** Of a reading as a whole, as a row of a table shows it. */
export function readingStatus(
  reading: VitalReading,
  isImperial: boolean
): { text: VitalStatus; color: Hue } | undefined {
  const { type, systolic, diastolic } = reading;
  const text =
    type === 'blood-pressure-pulse'
      ? bloodPressureStatus(systolic, diastolic)
      : valueStatus(reading, vitalKinds[type].fields[0], isImperial);
  if (!text) return;
  return { text, color: type === 'oxygen-saturation' && text === 'Low' ? 'red' : vitalStatusColors[text] };
}

/** "120/80 mmHg (72 bpm)", "98%", "36.6 °C" */
export function formatVitalValue(reading: VitalReading, isImperial: boolean): string {
  const text = (field: VitalField) => valueText(reading, field, isImperial);
  const [field] = vitalKinds[reading.type].fields;
  if (field === 'systolic') return `${text('systolic')}/${text('diastolic')} mmHg (${text('pulse')} bpm)`;
  return `${text(field)}${field === 'spo2' ? '' : ' '}${shownUnit(reading, field, isImperial)}`;
}

/** Of one kind's readings, newest first, those that belong in one chart: cholesterol doesn't mix with a waist. */
export function comparableReadings(readings: VitalReading[]): VitalReading[] {
  const [newest] = readings;
  if (newest?.type !== 'other') return readings;
  return readings.filter(({ label, unit }) => label === newest.label && unit === newest.unit);
}

/** The mean of the values as they are shown, and as exact as they are; null without any. */
export function averageValue(readings: VitalReading[], field: VitalField, isImperial: boolean): number | null {
  const values = readings.map((reading) => shownValue(reading, field, isImperial)).filter((value) => value !== null);
  if (!values.length) return null;
  return round(values.reduce((sum, value) => sum + value) / values.length, vitalMeasures[field].decimals ?? 0);
}

export const toReadingDate = (time: Time | string | number): Date =>
  new Date(typeof time === 'object' ? toMillis(time) : time);

/** "05/03" */
export function formatDayAndMonth(time: Time): string {
  const date = toReadingDate(time);
  return `${twoDigits(date.getDate())}/${twoDigits(date.getMonth() + 1)}`;
}

/** "05/03 14:05", by the clock of the person on screen. */
export function formatChartLabel(time: Time): string {
  const clock = subjectClock();
  return `${formatDayAndMonth(clock.dayOf(time))} ${clock.hourOf(time)}`;
}

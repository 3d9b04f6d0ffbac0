/** The clock behind `TimePicker`: times as text, and the hours as people read them. */
import { clamp } from '#lib/multi/utils/numbers.ts';
import { twoDigits } from '#lib/multi/utils/time.ts';
import { numberRows, type WheelRow } from '../wheels/wheelRows.ts';

export type HourMode = '12' | '24';
interface ClockTime {
  /** From 0 to 23. */
  hour: number;
  minute: number;
}

export const minuteRows = numberRows(0, 59, twoDigits);
export const hourRows = { '12': numberRows(1, 12, String), '24': numberRows(0, 23, twoDigits) };
export const periodRows: WheelRow<string>[] = [
  { label: 'AM', value: 'AM' },
  { label: 'PM', value: 'PM' }
];

const wholeNumber = (text = '') => parseInt(text, 10) || 0;

/** Reads hour:minute; without a text it is now, and a part that is no number counts as 0. */
export function parseTime(text: string | undefined): ClockTime {
  if (!text) return { hour: new Date().getHours(), minute: new Date().getMinutes() };
  const parts = text.split(':');
  if (parts.length < 2) return { hour: 0, minute: 0 };
  return { hour: clamp(wholeNumber(parts[0]), 0, 23), minute: clamp(wholeNumber(parts[1]), 0, 59) };
}

export const formatTime = ({ hour, minute }: ClockTime) => `${twoDigits(hour)}:${twoDigits(minute)}`;

/** The hour on a clock of twelve: 0 is 12 AM, 13 is 1 PM. */
export function toTwelve(hour: number): { hour: number; period: string } {
  return { hour: hour % 12 || 12, period: hour >= 12 ? 'PM' : 'AM' };
}

export const fromTwelve = (hour: number, period: string) => (hour % 12) + (period === 'PM' ? 12 : 0);

/** What a field shows for an hour:minute text; nothing when a part is missing. */
export function displayTime(text: string | undefined, mode: HourMode): string {
  const [hour, minute] = (text ?? '').split(':');
  if (!hour || !minute) return '';
  const time = { hour: wholeNumber(hour), minute: wholeNumber(minute) };
  if (mode === '24') return formatTime(time);
  const twelve = toTwelve(time.hour);
  return `${twelve.hour}:${twoDigits(time.minute)} ${twelve.period}`;
}

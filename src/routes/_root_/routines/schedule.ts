import type { Time } from '#stores/types.ts';

/* When a routine rings, in words, and the days and hours it is made of. */

/** In the order in which they are offered. */
export const frequencyTypes = [
  'every-day',
  'select-days',
  'specific-dates',
  'every-x-days',
  'every-x-hours',
  'one-time-only'
] as const;
export type FrequencyType = (typeof frequencyTypes)[number];

export const isFrequencyType = (value: unknown): value is FrequencyType =>
  frequencyTypes.includes(value as FrequencyType);

const weekdays = [
  { code: 'Mo', name: 'monday', label: 'Mon' },
  { code: 'Tu', name: 'tuesday', label: 'Tue' },
  { code: 'We', name: 'wednesday', label: 'Wed' },
  { code: 'Th', name: 'thursday', label: 'Thu' },
  { code: 'Fr', name: 'friday', label: 'Fri' },
  { code: 'Sa', name: 'saturday', label: 'Sat' },
  { code: 'Su', name: 'sunday', label: 'Sun' }
];

/** Forms pick days by these codes, records keep the names. */
export const WEEKDAY_SHORT_CODES = weekdays.map(({ code }) => code);
export const WEEKDAY_SHORT_TO_LONG = Object.fromEntries(weekdays.map(({ code, name }) => [code, name]));
export const WEEKDAY_LONG_TO_SHORT = Object.fromEntries(weekdays.map(({ code, name }) => [name, code]));
const weekdayLabels = Object.fromEntries(weekdays.map(({ name, label }) => [name, label]));

type Labels = Partial<Record<FrequencyType, string>>;

/** Without a label, "select-days" names the days. */
const rowLabels: Labels = {
  'every-day': 'Every day',
  'specific-dates': 'Specific dates',
  'every-x-days': 'Every {n} days',
  'every-x-hours': 'Every {n} hours',
  'one-time-only': 'One-time'
};
const summaryLabels: Labels = { ...rowLabels, 'every-day': 'Daily', 'select-days': 'Selected days' };

/** Each place has its own words. */
const frequencyLabels = {
  /** Below a title, after the time. */
  row: rowLabels,
  /** At the end of a summary or preview. */
  summary: summaryLabels,
  /** On the card of a routine, which is drawn without its interval. */
  card: { ...rowLabels, 'every-x-days': 'Every X days', 'every-x-hours': 'Every X hours' },
  habitPreview: { ...summaryLabels, 'one-time-only': 'One-time only' }
} satisfies Record<string, Labels>;

/** How often a routine rings. A frequency or day without words of its own stands as it is stored. */
export function frequencyText(
  place: keyof typeof frequencyLabels,
  {
    frequencyType,
    intervalValue,
    selectedDays = []
  }: { frequencyType: string; intervalValue?: number | null; selectedDays?: string[] }
): string {
  const label = frequencyLabels[place][frequencyType as FrequencyType];
  if (label) return label.replace('{n}', String(intervalValue ?? 1));
  if (frequencyType !== 'select-days') return frequencyType;
  return selectedDays.map((day) => weekdayLabels[day] ?? day).join(', ');
}

/** "8:5" becomes "08:05". */
export function formatTimeOfDay(time: string): string {
  const [hours = '', minutes = ''] = time.split(':');
  return `${hours.padStart(2, '0')}:${minutes.padStart(2, '0')}`;
}

/** "45 min", "1 hr", "1 hr 30 min". */
export function formatMinutes(minutes: number): string {
  const rest = minutes % 60;
  if (minutes < 60) return `${minutes} min`;
  return `${Math.floor(minutes / 60)} hr${rest ? ` ${rest} min` : ''}`;
}

const twoDigits = (value: number) => String(value).padStart(2, '0');

/** The device's own date, such as "2026-07-04". */
export function getLocalDateString(): string {
  const now = new Date();
  return `${now.getFullYear()}-${twoDigits(now.getMonth() + 1)}-${twoDigits(now.getDate())}`;
}

/** The device's own time, such as "08:05". */
export function getCurrentTimeString(): string {
  const now = new Date();
  return `${twoDigits(now.getHours())}:${twoDigits(now.getMinutes())}`;
}

export const isDateBeforeToday = (date: string) => date < getLocalDateString();

/** The current minute has passed, too: its alarm would come too late. A day without a time lasts until midnight. */
export function isDateTimeInPast(date: string, time: string | undefined): boolean {
  if (date !== getLocalDateString()) return isDateBeforeToday(date);
  return !!time && formatTimeOfDay(time) <= getCurrentTimeString();
}

/**
 * A day as records keep it: noon in UTC, which is the same day wherever it is read. Null for a text that is no date.
 */
export function dateStringToTimestamp(date: string | undefined): Date | null {
  const [year, month, day] = (date ?? '').split('-').map(Number);
  const noon = new Date(Date.UTC(year ?? NaN, (month ?? NaN) - 1, day, 12));
  return Number.isNaN(noon.getTime()) ? null : noon;
}

export const dateStringsToTimestamps = (dates: string[]) =>
  dates.map(dateStringToTimestamp).filter((date) => date !== null);

/** The day of a record's date. Records of the first versions keep a text. */
export function timestampToDateString(time: Time | string): string {
  const moment = time instanceof Date || typeof time === 'string' ? new Date(time) : new Date(time.seconds * 1000);
  return moment.toISOString().slice(0, 10);
}

/** Dates and times as forms hold them, "2026-07-04" and "08:00", and as records store them. */
import { formatDate } from '#lib/multi/utils/days.ts';
import { today } from './dateWheel.ts';
import { formatTime, parseTime } from './timeWheel.ts';

export const WEEKDAY_SHORT_CODES = ['Mo', 'Tu', 'We', 'Th', 'Fr', 'Sa', 'Su'] as const;
export type WeekdayShortCode = (typeof WEEKDAY_SHORT_CODES)[number];

export const WEEKDAY_SHORT_TO_LONG = {
  Mo: 'monday',
  Tu: 'tuesday',
  We: 'wednesday',
  Th: 'thursday',
  Fr: 'friday',
  Sa: 'saturday',
  Su: 'sunday'
} as const satisfies Record<WeekdayShortCode, string>;
export type WeekdayLongName = (typeof WEEKDAY_SHORT_TO_LONG)[WeekdayShortCode];

export const WEEKDAY_LONG_TO_SHORT = Object.fromEntries(
  WEEKDAY_SHORT_CODES.map((code) => [WEEKDAY_SHORT_TO_LONG[code], code])
) as Record<WeekdayLongName, WeekdayShortCode>;

/** A moment as a record holds it, or as anything a date can be made of. */
type Moment = Date | { toDate(): Date } | { seconds: number } | number | string;

/**
 * A calendar day is stored as its noon in UTC, which is the same day nearly everywhere. The database turns the date into
 * a timestamp of its own. Null for a text without a date.
 */
export function dateStringToTimestamp(text: string): Date | null {
  const parts = text.split('-').map(Number);
  if (parts.length < 3) return null;
  const date = new Date(0);
  date.setUTCFullYear(parts[0]!, parts[1]! - 1, parts[2]);
  date.setUTCHours(12);
  return isNaN(date.getTime()) ? null : date;
}

export function dateStringsToTimestamps(texts: readonly string[]): Date[] {
  return texts.map(dateStringToTimestamp).filter((date) => date !== null);
}

function toDate(moment: Moment): Date {
  if (typeof moment !== 'object' || moment instanceof Date) return new Date(moment);
  return 'toDate' in moment ? moment.toDate() : new Date(moment.seconds * 1000);
}

/** The day of a stored moment; today for none. */
export function timestampToDateString(moment: Moment | null | undefined): string {
  const date = moment ? toDate(moment) : undefined;
  return date && !isNaN(date.getTime()) ? date.toISOString().slice(0, 10) : getTodayDateString();
}

/** The device's own date. */
export const getTodayDateString = (): string => formatDate(today());

export const getCurrentTimeString = (): string => formatTime(parseTime(undefined));

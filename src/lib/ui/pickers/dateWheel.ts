/** The calendar behind `DatePicker`: dates as text, and which days, months and years can be chosen. */
import { clamp } from '#lib/multi/utils/numbers.ts';
import { twoDigits } from '#lib/multi/utils/time.ts';
import { numberRows } from '../wheels/wheelRows.ts';

export interface CalendarDate {
  year: number;
  /** From 1 to 12. */
  month: number;
  day: number;
}
interface DateLimits {
  min: CalendarDate;
  max: CalendarDate;
}

// prettier-ignore
const monthNames = ['January', 'February', 'March', 'April', 'May', 'June',
  'July', 'August', 'September', 'October', 'November', 'December'];

export const monthName = (month: number) => monthNames[month - 1]!;

/** Days past the end of a month count on into the next one, as in every calendar. */
function calendarDate(year: number, month: number, day: number): CalendarDate | undefined {
  const date = new Date(2000, 0, 1);
  date.setFullYear(year, month - 1, day);
  if (isNaN(date.getTime())) return undefined;
  return { year: date.getFullYear(), month: date.getMonth() + 1, day: date.getDate() };
}

/** The device's own date. */
export function today(): CalendarDate {
  const now = new Date();
  return { year: now.getFullYear(), month: now.getMonth() + 1, day: now.getDate() };
}

/** Reads year-month-day; nothing for a text without a date. */
export function parseDate(text: string | undefined): CalendarDate | undefined {
  const parts = (text ?? '').split('-');
  return parts.length === 3 ? calendarDate(Number(parts[0]), Number(parts[1]), Number(parts[2])) : undefined;
}

/** What a field shows for a year-month-day text; nothing when a part is missing. */
export function displayDate(text: string | undefined, format: 'dd/mm/yyyy' | 'default'): string {
  const [year, month, day] = (text ?? '').split('-');
  if (!year || !month || !day) return '';
  if (format === 'dd/mm/yyyy') return `${day}/${month}/${year}`;
  const words = `${twoDigits(Number(day))} ${monthName(Number(month))}`;
  return Number(year) === today().year ? words : `${words} ${year}`;
}

/** Without limits: from 100 years ago until in 10 years. */
export function dateLimits(minDate?: string, maxDate?: string): DateLimits {
  const { year, month, day } = today();
  return {
    min: parseDate(minDate) ?? calendarDate(year - 100, month, day)!,
    max: parseDate(maxDate) ?? calendarDate(year + 10, month, day)!
  };
}

function monthRange(year: number, { min, max }: DateLimits) {
  return [year === min.year ? min.month : 1, year === max.year ? max.month : 12] as const;
}

function dayRange(year: number, month: number, { min, max }: DateLimits) {
  const length = new Date(Date.UTC(2000 + (year % 400), month, 0)).getUTCDate();
  const isIn = (limit: CalendarDate) => year === limit.year && month === limit.month;
  return [isIn(min) ? min.day : 1, isIn(max) ? max.day : length] as const;
}

/** The date within the limits that is closest part by part: first the year, then the month, then the day. */
export function clampDate(date: CalendarDate, limits: DateLimits): CalendarDate {
  const year = clamp(date.year, limits.min.year, limits.max.year);
  const month = clamp(date.month, ...monthRange(year, limits));
  return { year, month, day: clamp(date.day, ...dayRange(year, month, limits)) };
}

export const yearRows = ({ min, max }: DateLimits) => numberRows(min.year, max.year, String);
export const monthRows = (year: number, limits: DateLimits) => numberRows(...monthRange(year, limits), monthName);
export const dayRows = (year: number, month: number, limits: DateLimits) =>
  numberRows(...dayRange(year, month, limits), twoDigits);

/**
 * One wheel was turned. A day that a shorter month lacks comes back with the next longer one, so that the wheel may pass
 * February on the way to another month.
 */
export function turnDate(
  wished: CalendarDate,
  part: keyof CalendarDate,
  value: number,
  limits: DateLimits
): CalendarDate {
  const { year, month } = clampDate(wished, limits);
  if (part === 'day') return { year, month, day: value };
  if (part === 'month') return { year, month: value, day: wished.day };
  return { ...wished, year: value };
}

import { timeUnits } from '#lib/multi/utils/constants.ts';
import { localDay } from '#stores/records/days.ts';
import { dateText } from '#ui/pickers/dateRange.ts';
import { displayDate } from '#ui/pickers/dateWheel.ts';

export const startOfDay = (moment: Date): Date => localDay(moment).start;

export function addDays(day: Date, days: number): Date {
  const { start } = localDay(day);
  start.setDate(start.getDate() + days);
  return start;
}

/** Whole days from one date to another; around a clock change a day has 23 or 25 hours. */
export const daysBetween = (from: Date, to: Date): number =>
  Math.round((startOfDay(to).getTime() - startOfDay(from).getTime()) / timeUnits.DAY);

/** The days of a month in whole weeks from Sunday on, with those of its neighbours that fill the first and last week. */
export function listMonth(month: Date): Date[] {
  const first = new Date(month.getFullYear(), month.getMonth(), 1);
  const before = first.getDay();
  const length = new Date(month.getFullYear(), month.getMonth() + 1, 0).getDate();
  return Array.from({ length: Math.ceil((before + length) / 7) * 7 }, (_, index) => addDays(first, index - before));
}

const nearDays: Partial<Record<number, string>> = { [-1]: 'Yesterday', 0: 'Today', 1: 'Tomorrow' };

/** "Today", "Tomorrow", "27/02/2026". */
export const relativeDayLabel = (date: Date, today = new Date()): string =>
  nearDays[daysBetween(today, date)] ?? displayDate(dateText(date), 'dd/mm/yyyy');

import { addDays, dateText, daysBetween } from '#lib/multi/utils/days.ts';
import { displayDate } from '#ui/pickers/dateWheel.ts';

/** The days of a month in whole weeks from Sunday on, with those of its neighbours that fill the first and last week. */
export function listMonth(month: Date): Date[] {
  const first = new Date(month.getFullYear(), month.getMonth(), 1);
  const before = first.getDay();
  const length = new Date(month.getFullYear(), month.getMonth() + 1, 0).getDate();
  return Array.from({ length: Math.ceil((before + length) / 7) * 7 }, (_, index) => addDays(first, index - before));
}

const nearDays: Partial<Record<number, string>> = { [-1]: 'Yesterday', 0: 'Today', 1: 'Tomorrow' };

/** "Today", "Tomorrow", "27/02/2026". */
export const relativeDayLabel = (date: Date, today: Date): string =>
  nearDays[daysBetween(today, date)] ?? displayDate(dateText(date), 'dd/mm/yyyy');

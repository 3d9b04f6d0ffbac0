import { timeUnits } from './constants.ts';
import { twoDigits } from './time.ts';

/** The local midnight so many days after a moment's day. Counts by the calendar, as not every day has 24 hours. */
export const addDays = (day: Date, days: number): Date =>
  new Date(day.getFullYear(), day.getMonth(), day.getDate() + days);

const startOfDay = (moment: Date): Date => addDays(moment, 0);

/** The local midnight with which the day began that lies so many days before today. */
export const midnightDaysAgo = (days: number): Date => addDays(new Date(), -days);

/** Whole days from one date to another; around a clock change a day has 23 or 25 hours. */
export const daysBetween = (from: Date, to: Date): number =>
  Math.round((startOfDay(to).getTime() - startOfDay(from).getTime()) / timeUnits.DAY);

/** "2026-03-05". */
export const formatDate = ({ year, month, day }: { year: number; month: number; day: number }): string =>
  `${String(year).padStart(4, '0')}-${twoDigits(month)}-${twoDigits(day)}`;

/** "2026-03-05", the local date. */
export const dateText = (date: Date): string =>
  formatDate({ year: date.getFullYear(), month: date.getMonth() + 1, day: date.getDate() });

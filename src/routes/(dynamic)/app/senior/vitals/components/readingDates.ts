import { twoDigits } from '#lib/multi/utils/time.ts';
import { daysBetween } from '#stores/records/days.ts';
import { formatClock } from '#stores/records/times.ts';
import type { Time } from '#stores/records/types.ts';
import { formatDayAndMonth, toReadingDate } from '#stores/vitals/vitalValues.ts';

/** "05/03/26" */
export const formatShortDate = (time: Time): string =>
  `${formatDayAndMonth(time)}/${twoDigits(toReadingDate(time).getFullYear() % 100)}`;

export const formatMeasuredAt = (time: Time): string => `Measured ${formatShortDate(time)} at ${formatClock(time)}`;

/** "Yesterday" and "14:05:09" */
export function formatRowDateTime(time: Time): { date: string; time: string } {
  const date = toReadingDate(time);
  const name = ['Today', 'Yesterday'][daysBetween(date, new Date())];
  return { date: name ?? formatShortDate(time), time: `${formatClock(time)}:${twoDigits(date.getSeconds())}` };
}

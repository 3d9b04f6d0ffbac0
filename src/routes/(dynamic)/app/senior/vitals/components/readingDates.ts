import { twoDigits } from '#lib/multi/utils/time.ts';
import { midnightDaysAgo } from '#stores/records/days.ts';
import type { Time } from '#stores/records/types.ts';
import { formatDayAndMonth, toReadingDate } from '#stores/vitals/vitalValues.ts';

/** "05/03/26" */
export const formatShortDate = (time: Time): string =>
  `${formatDayAndMonth(time)}/${twoDigits(toReadingDate(time).getFullYear() % 100)}`;

/** "14:05" */
export function formatClock(time: Time): string {
  const date = toReadingDate(time);
  return `${twoDigits(date.getHours())}:${twoDigits(date.getMinutes())}`;
}

export const formatMeasuredAt = (time: Time): string => `Measured ${formatShortDate(time)} at ${formatClock(time)}`;

/** "Yesterday" and "14:05:09" */
export function formatRowDateTime(time: Time): { date: string; time: string } {
  const date = toReadingDate(time);
  const name = ['Today', 'Yesterday'].find((_, days) => midnightDaysAgo(days).toDateString() === date.toDateString());
  return { date: name ?? formatShortDate(time), time: `${formatClock(time)}:${twoDigits(date.getSeconds())}` };
}

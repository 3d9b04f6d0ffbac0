import { daysBetween } from '#lib/multi/utils/days.ts';
import { twoDigits } from '#lib/multi/utils/time.ts';
import { subjectClock } from '#stores/records/clocks.ts';
import type { Time } from '#stores/records/types.ts';
import { formatDayAndMonth, toReadingDate } from '#stores/vitals/vitalValues.ts';

/* By the clock of the person who was measured. */

/** "05/03/26" */
export function formatShortDate(time: Time): string {
  const day = subjectClock().dayOf(time);
  return `${formatDayAndMonth(day)}/${twoDigits(day.getFullYear() % 100)}`;
}

export const formatMeasuredAt = (time: Time): string =>
  `Measured ${formatShortDate(time)} at ${subjectClock().hourOf(time)}`;

/** "Yesterday" and "14:05:09" */
export function formatRowDateTime(time: Time): { date: string; time: string } {
  const clock = subjectClock();
  const name = ['Today', 'Yesterday'][daysBetween(clock.dayOf(time), clock.today)];
  return {
    date: name ?? formatShortDate(time),
    time: `${clock.hourOf(time)}:${twoDigits(toReadingDate(time).getSeconds())}`
  };
}

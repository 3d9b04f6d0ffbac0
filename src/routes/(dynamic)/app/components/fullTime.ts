import { twoDigits } from '#lib/multi/utils/time.ts';
import { subjectClock } from '#stores/records/clocks.ts';
import { toMillis } from '#stores/records/times.ts';
import type { Time } from '#stores/records/types.ts';

/** "05/03/2026 14:05:09", by the clock of the person on screen; a dash for none. Years may have two digits. */
export function fullTime(
  time: Time | null | undefined,
  { hasShortYear = false, hasSeconds = true }: { hasShortYear?: boolean; hasSeconds?: boolean } = {}
): string {
  const millis = toMillis(time);
  if (!millis) return '—';
  const moment = new Date(millis);
  const clock = subjectClock();
  const day = clock.dayOf(moment);
  const year = day.getFullYear();
  const date = [day.getDate(), day.getMonth() + 1, hasShortYear ? year % 100 : year].map(twoDigits).join('/');
  return `${date} ${clock.hourOf(moment)}${hasSeconds ? `:${twoDigits(moment.getSeconds())}` : ''}`;
}

import { twoDigits } from '#lib/multi/utils/time.ts';
import type { RoutineSchedule, Time } from './types.ts';

/** The moment in milliseconds since the epoch; 0 for none. */
export function toMillis(time: Time | null | undefined): number {
  if (!time) return 0;
  if (typeof time === 'string') return Date.parse(time) || 0;
  return (time instanceof Date ? time.getTime() : time.seconds * 1000 + Math.floor(time.nanoseconds / 1e6)) || 0;
}

export function toDate(time: Time | null | undefined): Date | null {
  return time ? new Date(toMillis(time)) : null;
}

/**
 * When an occurrence was answered, in milliseconds; 0 if nobody did. An answer can have waited for a network. Its age is
 * the most that it can be, and nobody answers what is not due yet.
 */
export function answerTimeOf({
  userLastActionAt,
  resolvedAt,
  answerAge,
  scheduledTime
}: Pick<RoutineSchedule, 'userLastActionAt' | 'resolvedAt' | 'answerAge' | 'scheduledTime'>): number {
  const toldAt = toMillis(userLastActionAt ?? resolvedAt);
  return answerAge ? Math.max(toldAt - answerAge, toMillis(scheduledTime)) : toldAt;
}

/** "14:05", local; dashes while there is no moment. */
export function formatClock(time: Time | null | undefined): string {
  const date = toDate(time);
  return date ? `${twoDigits(date.getHours())}:${twoDigits(date.getMinutes())}` : '--:--';
}

import { timeUnits } from '#lib/multi/utils/constants.ts';
import { standingMessages } from '../records/declarations.ts';
import { leaveMessage, takeBackMessages } from '../records/standingMessages.ts';
import { toMillis } from '../records/times.ts';
import type { RoutineSchedule } from '../records/types.ts';
import { listenToRecord } from '../services/listen.ts';

/** Later they would pass for the next doses. */
const standsFor = timeUnits.HOUR;

/**
 * A computer that slept hears on Monday of the weekend's doses, and their words name no day. A check-in counts from its end:
 * it may be asked again for longer than that.
 */
function isOfToday({ checkInRetryCount, scheduledTime, resolvedAt }: RoutineSchedule): boolean {
  const time = checkInRetryCount === undefined ? scheduledTime : (resolvedAt ?? scheduledTime);
  return Date.now() - toMillis(time) < timeUnits.DAY;
}

function isUnanswered(schedule: RoutineSchedule): boolean {
  const { status, userAction = 'none', snoozedUntil, isDeleted } = schedule;
  if (isDeleted) return false;
  if (status === 'timeout') return isOfToday(schedule);
  // On a computer that has just been opened the listener begins with the record as it was before: still to come, or put off
  // until a time that is over. That takes nothing back.
  const hasRestEnded = status === 'snoozed' && !!snoozedUntil && toMillis(snoozedUntil) <= Date.now();
  return userAction === 'none' && (status === 'active' || status === 'upcoming' || hasRestEnded);
}

/**
 * Leaves word that somebody hasn't answered, beside the alarm: that closes by itself, may not get its turn behind others,
 * and is gone with a reload.
 */
export function tellMissed(scheduleId: string, text = '', at?: number): void {
  if (text) leaveMessage({ id: `missed ${scheduleId}`, text, at, scheduleId });
}

export const forgetMissed = (scheduleId: string): void => takeBackMessages((one) => one.scheduleId === scheduleId);

/** Keeps it true: who reads of a dose that has been taken after all may give the pill again. */
export function followMissed(): () => void {
  /** By message: the same dose can be missed once more. */
  const followed = new Map<string, () => void>();

  function follow(scheduleId: string, at: number): () => void {
    const forget = () => forgetMissed(scheduleId);
    const timer = setTimeout(forget, at + standsFor - Date.now());
    const stop = listenToRecord<RoutineSchedule>(
      { collection: 'routineSchedules', id: scheduleId },
      (schedule) => {
        if (!schedule || !isUnanswered(schedule)) forget();
      },
      // Refused: the link has ended, and with it all word of her.
      forget
    );
    return () => {
      clearTimeout(timer);
      stop();
    };
  }

  const stopList = standingMessages.subscribe((messages) => {
    const keys = new Set<string>();
    for (const { scheduleId, at } of messages) {
      if (!scheduleId) continue;
      const key = `${scheduleId} ${at}`;
      keys.add(key);
      if (!followed.has(key)) followed.set(key, follow(scheduleId, at));
    }
    for (const [key, stop] of followed) {
      if (keys.has(key)) continue;
      followed.delete(key);
      stop();
    }
  });
  return () => {
    stopList();
    for (const stop of followed.values()) stop();
  };
}

import { loadFirestore } from '../services/backend.ts';
import type { OfflineResponse, RoutineSchedule, ScheduleStatus } from '../records/types.ts';

/*
 * The rule for every answer to an alert, whoever gives it and however late it is written: the first one counts, and a
 * finished occurrence never changes. Only "remind me later" may follow an answer; the backend then sees both.
 */

const source = '[_root_/stores/alertResponses]';

export const finishedStatuses: ScheduleStatus[] = ['executed', 'timeout', 'failed', 'cancelled'];
export const maxSnoozes = 10;

export type AlertAnswer = Pick<OfflineResponse, 'userAction' | 'status' | 'deviceId'> & {
  /** Whether a snooze counts towards the limit. */
  isCounted?: boolean;
};

/** What became of an answer. A late one finds in `schedule` what was there before it. */
export type AnswerOutcome =
  { result: 'written' | 'late'; schedule: RoutineSchedule } | { result: 'limit' } | { result: 'missing' };

/** Whether somebody has answered or it is over: nothing may ring for it any more. */
export const isAnswered = ({ status, userAction = 'none' }: RoutineSchedule): boolean =>
  finishedStatuses.includes(status) || userAction !== 'none';

/** What a note's sender hears. */
const noteResponses: Partial<Record<string, string>> = { skipped: 'declined', later: 'postponed' };

/** The fields that an answer changes, or why it changes none. */
export function judgeAnswer(
  schedule: RoutineSchedule,
  { userAction, status, deviceId, isCounted }: AlertAnswer,
  now: unknown
): { changes: Record<string, unknown>; device: Record<string, unknown> } | 'late' | 'limit' {
  const isSnooze = status === 'snoozed';
  if (finishedStatuses.includes(schedule.status) || (!isSnooze && isAnswered(schedule))) return 'late';
  const { snoozeCount = 0 } = schedule;
  if (isSnooze && isCounted && snoozeCount >= maxSnoozes) return 'limit';

  const answers = {
    snoozed: { status, ...(isCounted && { snoozeCount: snoozeCount + 1 }) },
    timeout: { status, resolvedAt: now },
    // The backend finishes an answered occurrence.
    given: { userAction, userLastActionAt: now }
  };
  const noteResponse = schedule.alertType === 'note' ? noteResponses[userAction] : undefined;
  return {
    changes: answers[status ?? 'given'],
    device: deviceId ? { response: noteResponse ?? (isSnooze ? 'dismissed' : 'acknowledged'), respondedAt: now } : {}
  };
}

/** Writes an answer under the rule above. Fails only when the database can't be reached. */
export async function writeAnswer(scheduleId: string, answer: AlertAnswer): Promise<AnswerOutcome> {
  const firestore = await loadFirestore();
  if (!firestore) return { result: 'missing' };
  const { db, doc, FieldPath, runTransaction, serverTimestamp } = firestore;
  return runTransaction(db, async (transaction): Promise<AnswerOutcome> => {
    const reference = doc(db, 'routineSchedules', scheduleId);
    const schedule = (await transaction.get(reference)).data() as RoutineSchedule | undefined;
    if (!schedule || schedule.isDeleted) return { result: 'missing' };
    const now = serverTimestamp();
    const verdict = judgeAnswer(schedule, answer, now);
    if (verdict === 'limit') return { result: 'limit' };
    if (verdict === 'late') {
      const { status, userAction } = schedule;
      const reason = finishedStatuses.includes(status)
        ? `status already terminal (${status})`
        : `another device already responded (userAction=${userAction})`;
      console.log(source, `Transaction rejected — ${reason} schedule=${scheduleId}`);
      return { result: 'late', schedule };
    }
    // As a path, because a device's id may hold a dot.
    const pathOf = (field: string) => new FieldPath('deviceDetails', answer.deviceId, field);
    const device = Object.entries(verdict.device).flatMap(([field, value]) => [pathOf(field), value]);
    transaction.update(reference, 'updatedAt', now, ...Object.entries(verdict.changes).flat(), ...device);
    return { result: 'written', schedule };
  });
}

import type { AnswerOutcome } from './alertResponses.ts';
import { loadFirestore } from '../services/backend.ts';
import type { RoutineSchedule, ScheduleStatus } from '../records/types.ts';
import { updateRecordIf } from '../services/writes.ts';

/*
 * Answers from the day's plan. Their rule is not that of a ringing alert: whoever has the whole day in view may correct
 * an earlier answer and postpone as often as it takes. Only what is over stays as it was recorded.
 */

export type PlanAnswer = 'taken' | 'snoozed';

const overStatuses: ScheduleStatus[] = ['executed', 'timeout', 'failed'];
export const isOver = ({ status }: RoutineSchedule): boolean => overStatuses.includes(status);

export async function answerInPlan(scheduleId: string, answer: PlanAnswer): Promise<AnswerOutcome> {
  const firestore = await loadFirestore();
  if (!firestore) return { result: 'missing' };
  const now = firestore.serverTimestamp();
  const changes = {
    taken: { status: 'executed', userAction: 'taken', userLastActionAt: now, resolvedAt: now },
    // The backend knows how long a snooze lasts.
    snoozed: { status: 'snoozed', snoozeCount: firestore.increment(1) }
  };
  const found: { schedule?: RoutineSchedule } = {};
  const isWritten = await updateRecordIf(
    'routineSchedules',
    scheduleId,
    (stored) => {
      found.schedule = stored?.isDeleted ? undefined : (stored as RoutineSchedule | undefined);
      return !!found.schedule && !isOver(found.schedule);
    },
    changes[answer]
  );
  const { schedule } = found;
  return schedule ? { result: isWritten ? 'written' : 'late', schedule } : { result: 'missing' };
}

// What follows when somebody sets the status or the answer of an occurrence by hand, or an answer that was held up replaces
// the time-out: what they chose stands, the feed hears of it once, and the routine goes on.
import { isDeepStrictEqual } from 'node:util';
import { openStatuses } from '#stores/records/outcomes.ts';
import type { Context } from '../context.ts';
import { pathOf } from './book.ts';
import type { Settle } from './occurrences.ts';
import { endOf, isOver, type Occurrence } from './records.ts';
import type { Routines } from './routines.ts';

/** Whether an occurrence that has ended holds another answer than the feed was told. */
export function hasUntoldAnswer(occurrence: Occurrence): boolean {
  const [end, reported] = [endOf(occurrence), occurrence.care?.reported];
  return isOver(occurrence) && !!reported && !!end && end !== 'missed' && end !== reported;
}

/** Whether a person changed an occurrence that had ended, or made one ring. Care's own steps also change its memory. */
export function isCorrection(old?: Occurrence, fresh?: Occurrence): boolean {
  if (!old || !fresh || fresh.isDeleted || fresh.isTestMode) return false;
  if (!isDeepStrictEqual(old.care, fresh.care)) return false;
  // A note has no history in which it could be opened again.
  if (!fresh.routineId) return hasUntoldAnswer(fresh);
  if (isOver(old)) return old.status !== fresh.status || old.userAction !== fresh.userAction;
  return (
    !!old.care &&
    ['upcoming', 'snoozed'].includes(old.status) &&
    fresh.status === 'active' &&
    fresh.userAction === 'none'
  );
}

export function createCorrect({ documents }: Pick<Context, 'documents'>, routines: Routines, settle: Settle) {
  return function correct(id: string, old: Occurrence, now: Date): void {
    const occurrence = documents.get<Occurrence>(pathOf(id));
    if (!occurrence || occurrence.isDeleted) return;
    const { status, userAction, scheduledTime, care } = occurrence;
    // Care has taken it up again since.
    if (care?.nextStepAt && !isDeepStrictEqual(care, old.care)) return;
    const reported = care?.reported ?? endOf(old);

    const isAnswered = userAction !== old.userAction && ['taken', 'skipped'].includes(userAction);
    if (!openStatuses.includes(status) || isAnswered) {
      // Who corrects the record needs no alarm about it.
      return settle(id, now, { care: { startedAt: null, ...care, isTold: true, reported, nextStepAt: now } });
    }

    // Opened again: the old answer is void, also when it was left in its field, and a new one is news.
    const open = { userAction: 'none', snoozedUntil: null, resolvedAt: null, answerAge: 0 } as const;
    const memory = { startedAt: null, isTold: false, ...(reported === 'missed' && { reported }) };
    // An old dose never rings beside a newer one. It can be answered until the routine's next alarm.
    const rings = scheduledTime > now || (status !== 'upcoming' && routines.isLastDue(occurrence, now));
    if (rings && routines.runningRoutine(occurrence.routineId)) {
      settle(id, now, { ...open, care: { ...memory, nextStepAt: now } });
    } else {
      const startedAt = care?.startedAt ?? scheduledTime;
      const data = { ...open, care: { ...memory, startedAt, nextStepAt: null }, updatedAt: now };
      documents.commit([{ update: pathOf(id), data }]);
      routines.follow(occurrence.routineId, now);
    }
  };
}

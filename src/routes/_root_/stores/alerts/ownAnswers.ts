import { derived } from 'svelte/store';
import { judgeAnswer, type AlertAnswer, type AnswerOutcome } from './alertResponses.ts';
import { offlineResponseQueue } from '../records/declarations.ts';
import { personalStore } from '../records/session.ts';
import { toMillis } from '../records/times.ts';
import type { RoutineSchedule } from '../records/types.ts';

/*
 * This device knows of its answers before its live lists do: while they wait, and on a slow line long after they were
 * written. A dose that was answered must not be asked for meanwhile.
 */

/** By occurrence: its record as the last answer left it, which holds until a live list has a newer one. */
const answered = personalStore<Partial<Record<string, RoutineSchedule>>>({});

/** The occurrence as it will be when the backend has taken the answer in. */
function applyAnswer(schedule: RoutineSchedule, answer: AlertAnswer): RoutineSchedule {
  if (typeof judgeAnswer(schedule, answer, null) === 'string') return schedule;
  const { status, userAction } = answer;
  if (status === 'timeout') return { ...schedule, status };
  if (status === 'snoozed' || userAction === 'later') return { ...schedule, status: 'snoozed', snoozedUntil: null };
  return { ...schedule, status: 'executed', userAction };
}

export function rememberOutcome(answer: AlertAnswer, { result, schedule }: AnswerOutcome): void {
  if (!schedule) return;
  answered.update((all) => ({
    ...all,
    [schedule.id]: result === 'written' ? applyAnswer(schedule, answer) : schedule
  }));
}

/** Lays this device's answers over an occurrence until the record itself shows what became of them. */
export const withOwnAnswers = derived([answered, offlineResponseQueue], ([known, waiting]) => {
  return (record: RoutineSchedule): RoutineSchedule => {
    const last = known[record.id];
    const latest = last && toMillis(record.updatedAt) <= toMillis(last.updatedAt) ? { ...record, ...last } : record;
    return waiting.filter(({ scheduleId }) => scheduleId === record.id).reduce(applyAnswer, latest);
  };
});

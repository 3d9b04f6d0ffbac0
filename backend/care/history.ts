// Days that were: what care would have written if it had been there. For demo people, whose story begins before them.
import type { Profile, Routine } from '#stores/records/types.ts';
import type { DocumentWrite, Fields } from '../firestore/documents.ts';
import { routineEvent } from './activity.ts';
import type { Outcome } from './life.ts';
import { nextOccurrence, type Schedule } from './nextOccurrence.ts';
import { newOccurrence, type Occurrence } from './records.ts';

type PastOutcome = Extract<Outcome, 'taken' | 'skipped' | 'missed'>;

const minute = 60_000;

function pastOccurrence(own: Parameters<typeof newOccurrence>[1], outcome: PastOutcome, now: Date): Occurrence {
  const due = own.scheduledTime.getTime();
  const end = new Date(Math.min(now.getTime(), due + (outcome === 'missed' ? 33 : 4) * minute));
  const isAnswered = outcome !== 'missed';
  return {
    ...newOccurrence(new Date(due - 24 * 60 * minute), own),
    status: isAnswered ? 'executed' : 'timeout',
    userAction: isAnswered ? outcome : 'none',
    userLastActionAt: isAnswered ? end : null,
    resolvedAt: end,
    updatedAt: end,
    care: { startedAt: own.scheduledTime, isTold: !isAnswered, nextStepAt: null }
  };
}

/** Every occurrence of a routine since `begin`, with its event in the feed. `outcomeOf` gets the number of days ago. */
export function pastOccurrences(
  routineId: string,
  routine: Fields,
  { senior, begin, now }: { senior: Pick<Profile, 'id' | 'nickname'>; begin: Date; now: Date },
  outcomeOf: (daysAgo: number) => PastOutcome
): DocumentWrite[] {
  const writes: DocumentWrite[] = [];
  const schedule = routine as unknown as Schedule;
  const midnight = new Date(now).setHours(24, 0, 0, 0);
  for (let due = nextOccurrence(schedule, begin); due && due < now; due = nextOccurrence(schedule, due, due)) {
    const outcome = outcomeOf(Math.floor((midnight - due.getTime()) / (24 * 60 * minute)));
    const occurrence = pastOccurrence({ seniorProfileId: senior.id, routineId, scheduledTime: due }, outcome, now);
    const told = { senior, now: occurrence.resolvedAt! };
    const id = `${routineId}-${due.getTime()}`;
    writes.push(
      { set: `routineSchedules/${id}`, data: occurrence },
      { set: `activityEvents/${id}`, data: routineEvent(occurrence, routine as Partial<Routine>, outcome, told) }
    );
  }
  return writes;
}

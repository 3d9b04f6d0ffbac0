// What a start finds: alarms that go on, answers that nothing followed from yet, and routines that were changed in the
// last moment before the end.
import type { Context } from '../context.ts';
import type { DocumentQuery } from '../firestore/documents.ts';
import { passOverBroken } from '../passOver.ts';
import { type createCorrect, hasUntoldAnswer } from './corrections.ts';
import type { Settle } from './occurrences.ts';
import type { createReadingCheck, Reading } from './readings.ts';
import { isWaiting, type Occurrence } from './records.ts';
import type { AskForRide } from './rides.ts';
import type { Routines } from './routines.ts';

type Parts = {
  settle: Settle;
  correct: ReturnType<typeof createCorrect>;
  routines: Routines;
  askForRide: AskForRide;
  checkReading: ReturnType<typeof createReadingCheck>;
  wake(id: string, at: Date): void;
};

const hour = 3_600_000;

export function resumeCare({ documents, clock }: Pick<Context, 'documents' | 'clock'>, parts: Parts): void {
  const now = clock.now();
  function forEach<Data>(collection: string, resume: (id: string, data: Data) => void, query?: DocumentQuery) {
    for (const { path, id, data } of documents.query<Data>(collection, query))
      passOverBroken(path, () => resume(id, data));
  }

  forEach<Occurrence>('routineSchedules', (id, data) => {
    if (hasUntoldAnswer(data)) parts.correct(id, data, now);
    if (!data.care?.nextStepAt) return;
    if (isWaiting(data)) parts.settle(id, now);
    else parts.wake(id, data.care.nextStepAt);
  });
  forEach('routines', (id) => {
    parts.routines.check(id, now);
    parts.askForRide(id, now);
  });
  const recently = new Date(now.getTime() - hour);
  forEach<Reading>('vitalReadings', (id, data) => parts.checkReading(id, data, now), {
    where: [['createdAt', '>', recently]]
  });
}

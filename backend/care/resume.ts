// What a start finds: alarms that go on, answers that nothing followed from yet, and routines that were changed in the
// last moment before the end.
import type { Context } from '../context.ts';
import type { Settle } from './occurrences.ts';
import type { createReadingCheck, Reading } from './readings.ts';
import { isWaiting, type Occurrence } from './records.ts';
import type { Routines } from './routines.ts';

type Parts = {
  settle: Settle;
  routines: Routines;
  checkReading: ReturnType<typeof createReadingCheck>;
  wake(id: string, at: Date): void;
};

const hour = 3_600_000;

export function resumeCare({ documents, clock }: Pick<Context, 'documents' | 'clock'>, parts: Parts): void {
  const now = clock.now();
  for (const { id, data } of documents.query<Occurrence>('routineSchedules')) {
    if (!data.care?.nextStepAt) continue;
    if (isWaiting(data)) parts.settle(id, now);
    else parts.wake(id, data.care.nextStepAt);
  }
  for (const { id } of documents.query('routines')) parts.routines.check(id, now);
  const recently = new Date(now.getTime() - hour);
  for (const { id, data } of documents.query<Reading>('vitalReadings', { where: [['createdAt', '>', recently]] })) {
    parts.checkReading(id, data, now);
  }
}

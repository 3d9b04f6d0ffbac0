// A hosted project pays for every record that it reads, so an alarm must not cost more with each year behind it.
import type { Context } from '../backend/context.ts';
import { createStage } from '../backend/stage.ts';
import { printTable } from './figures.ts';
import { aMedicine } from './senior.ts';

const hour = 3_600_000;
const day = 24 * hour;

/** What care reads for the last of so many daily pills, and for its answer. Some people tick theirs off before it rings. */
async function countReads(pills: number, isEarly = false): Promise<string> {
  const begin = Date.UTC(2026, 0, 1);
  const { documents, plan, play } = createStage({} as Context, new Date(begin), new Date(begin + pills * day));
  const query = documents.query.bind(documents);
  let reads = 0;
  documents.query = <Data>(...wanted: Parameters<typeof query>) => {
    const found = query<Data>(...wanted);
    reads += found.length;
    return found;
  };
  documents.commit([{ set: 'routines/pill', data: aMedicine('margaret', 'Ramipril', new Date(begin + 8 * hour)) }]);
  for (let pill = 0; pill < pills; pill++) {
    plan(begin + pill * day, () => (reads = 0));
    plan(begin + pill * day + (isEarly ? 7 : 8) * hour, (now) => {
      const [dose] = query('routineSchedules', { where: [['status', '==', isEarly ? 'upcoming' : 'active']] });
      const answer = { userAction: 'taken', ...(isEarly && { status: 'executed', resolvedAt: now }) };
      documents.commit([{ update: dose!.path, data: { ...answer, updatedAt: now } }]);
    });
  }
  await play();
  return String(reads);
}

export async function measureReads(): Promise<void> {
  printTable([
    ['An alarm and its answer', 'records read'],
    ['after a month', await countReads(30)],
    ['after five years', await countReads(5 * 365)],
    ['after five years, answered early', await countReads(5 * 365, true)]
  ]);
}

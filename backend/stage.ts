// A backend of its own for days that are over: care runs there as it does here, but on a clock that leaps from deed to
// deed, with records in memory, and with messages that reach nobody.
import { setImmediate as untilCareHasReacted } from 'node:timers/promises';
import { startCare } from './care/index.ts';
import type { Clock } from './clock.ts';
import type { Context } from './context.ts';
import { Documents, type DocumentWrite } from './firestore/documents.ts';
import type { CallableFunction } from './functions.ts';
import { openJournal } from './journal.ts';
import { createFaults } from './local/faults.ts';

export type Stage = ReturnType<typeof createStage>;

export function createStage(context: Context, begin: Date, end: Date) {
  let time = begin.getTime();
  const listeners: (() => void)[] = [];
  const clock: Clock = {
    now: () => new Date(time),
    advance(minutes) {
      time += Math.round(minutes * 60_000);
      for (const run of listeners) run();
    },
    onAdvance: (run) => void listeners.push(run)
  };
  const documents = new Documents(openJournal(null), clock);
  const functions = new Map<string, CallableFunction>();
  const care = startCare({
    ...context,
    clock,
    documents,
    faults: createFaults(),
    push: { ...context.push, send() {} },
    functions: { register: (name, run) => void functions.set(name, run) }
  });
  const paths = new Set<string>();
  documents.onCommit((changes) => changes.forEach(({ path }) => paths.add(path)));
  const deeds: { at: number; run(now: Date): void }[] = [];

  /** What would be done after the end is done at the end, so that nothing is left ringing. */
  const plan = (at: number, run: (now: Date) => void) => void deeds.push({ at: Math.min(at, end.getTime()), run });

  return {
    documents,
    endpoints: care.endpoints,
    plan,
    call: (name: string, uid: string, data: Record<string, unknown>) =>
      functions.get(name)!(data, { uid, provider: 'password', claims: {} }),

    /** Does all deeds, also those that are planned on the way, and gives the records as they are at the end. */
    async play(): Promise<DocumentWrite[]> {
      plan(end.getTime(), () => {});
      try {
        await untilCareHasReacted();
        while (deeds.length) {
          const { at, run } = deeds.sort((one, other) => one.at - other.at).shift()!;
          clock.advance(Math.max(0, at - time) / 60_000);
          run(clock.now());
          await untilCareHasReacted();
        }
      } finally {
        care.close();
      }
      return [...paths].map((path) => ({ set: path, data: documents.get(path)! }));
    }
  };
}

import type { Journal } from './journal.ts';

/**
 * The time that care runs on: reminders, server times, PINs and codes. Tests and developers move it forward; it never
 * goes back. Identity tokens and connections live on the machine's own time.
 */
export type Clock = {
  now(): Date;
  advance(minutes: number): void;
  /** Called after every move, so that what became due can happen at once. */
  onAdvance(run: () => void): void;
};

/** Ten years, in minutes. */
export const longestAdvance = 10 * 366 * 24 * 60;

export function createClock(journal: Journal): Clock {
  const listeners: (() => void)[] = [];
  let offset = 0;
  const save = journal.section<number>('clock', {
    state: () => [offset],
    apply: (stored) => void (offset = stored)
  });
  return {
    now: () => new Date(Date.now() + offset),
    advance(minutes) {
      if (!(minutes >= 0 && minutes <= longestAdvance)) throw new RangeError('The clock only moves forward.');
      save(offset + Math.round(minutes * 60_000));
      offset += Math.round(minutes * 60_000);
      for (const run of listeners) run();
    },
    onAdvance: (run) => void listeners.push(run)
  };
}

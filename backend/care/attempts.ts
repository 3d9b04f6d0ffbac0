import { passOverBroken } from '../passOver.ts';

/** Until work that could not be written, as on a full disk, is tried again. */
export const pause = 10_000;

/** A broken record stays broken; the system's own failures pass. */
export const isPassing = (error: unknown): boolean => !!(error as NodeJS.ErrnoException).errno;

export type Attempt = (name: string, work: () => void) => void;

/** Like `passOverBroken`, for what nothing else would do later: it is tried until there is room for it. */
export function createAttempts(): { attempt: Attempt; close(): void } {
  let isClosed = false;
  function attempt(name: string, work: () => void): void {
    if (isClosed) return;
    passOverBroken(name, () => {
      try {
        work();
      } catch (error) {
        if (isPassing(error)) setTimeout(attempt, pause, name, work).unref();
        throw error;
      }
    });
  }
  return { attempt, close: () => void (isClosed = true) };
}

import { timeUnits } from '#lib/multi/utils/constants.ts';

/** The server could not be reached, or didn't answer in time. The message is meant for the user. */
export class NoAnswerError extends Error {
  override name = 'NoAnswerError';
  /** As the database calls the same. */
  readonly code = 'unavailable';

  constructor() {
    super("That didn't get through. Please check your connection and try again.");
  }
}

/** Whether a failure lies with the line, and so says nothing about the records. */
export function isNoAnswer(error: unknown): boolean {
  const code = (error as { code?: unknown } | null)?.code;
  // The database calls a request that broke off "unknown".
  return code === 'unavailable' || code === 'deadline-exceeded' || code === 'unknown';
}

/**
 * The one limit to whatever a person waits for: after ten seconds it fails with a `NoAnswerError`.
 *
 *   const response = await inTime((signal) => fetch(address, { signal }));
 *
 * `signal` tells the work that it was given up: from then on it must send nothing. `noteProgress` starts the time anew,
 * for work that is long but moving.
 */
export function inTime<Result>(
  work: (signal: AbortSignal, noteProgress: () => void) => Promise<Result>,
  seconds = 10
): Promise<Result> {
  const givingUp = new AbortController();
  let waited = 0;
  let timer: ReturnType<typeof setInterval>;
  return new Promise<Result>((resolve, reject) => {
    // Second by second: the time in which a device slept is none in which the server could have answered.
    timer = setInterval(() => {
      if (++waited < seconds) return;
      const error = new NoAnswerError();
      reject(error);
      givingUp.abort(error);
    }, timeUnits.SECOND);
    work(givingUp.signal, () => (waited = 0)).then(resolve, reject);
  }).finally(() => clearInterval(timer));
}

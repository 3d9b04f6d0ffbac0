import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { createWakeUps } from './wakeUps.ts';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => vi.useRealTimers());

it.each([
  ['again after', 'a full disk', { errno: -28 }, 2],
  ['no more after', 'a broken record', {}, 1]
])('an alarm is tried %s %s', (_, _cause, error, times) => {
  const log = vi.spyOn(console, 'error').mockImplementation(() => {});
  const run = vi.fn(() => {
    if (run.mock.calls.length === 1) throw Object.assign(new Error('It failed.'), error);
  });
  const wakeUps = createWakeUps({ now: () => new Date(), advance() {}, onAdvance() {} }, run);
  wakeUps.add('pills', new Date(Date.now() + 1000));
  vi.advanceTimersByTime(60_000);
  expect(run).toHaveBeenCalledTimes(times);
  wakeUps.close();
  log.mockRestore();
});

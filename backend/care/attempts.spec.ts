import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { createAttempts } from './attempts.ts';

beforeEach(() => {
  vi.useFakeTimers();
  vi.spyOn(console, 'error').mockImplementation(() => {});
});
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

it('what a full disk stopped is done when there is room, unless the backend has ended', () => {
  const { attempt, close } = createAttempts();
  let hasRoom = false;
  const plan = vi.fn(() => {
    if (!hasRoom) throw Object.assign(new Error('No space left.'), { errno: -28 });
  });
  attempt('routines/pills', plan);
  vi.advanceTimersByTime(25_000);
  expect(plan).toHaveBeenCalledTimes(3);
  hasRoom = true;
  vi.advanceTimersByTime(60_000);
  expect(plan).toHaveBeenCalledTimes(4);

  hasRoom = false;
  attempt('routines/pills', plan);
  close();
  vi.advanceTimersByTime(60_000);
  expect(plan).toHaveBeenCalledTimes(5);
});

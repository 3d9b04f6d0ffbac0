import { expect, test } from 'vitest';
import { secondsLeft } from './countdown.ts';

const now = Date.parse('2026-04-09T12:00:00Z');

test.each([
  [0, 60],
  [30_500, 30],
  [59_999, 1],
  [60_000, 0],
  [-3_600_000, 0]
])('%i ms after a request, %i seconds are left', (elapsed, left) => {
  expect(secondsLeft(now - elapsed, now)).toBe(left);
});

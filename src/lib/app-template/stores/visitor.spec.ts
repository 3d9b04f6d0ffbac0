/*
 * Checks the shape and the spread of the generated codes under a frozen clock.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { generateVisitorId } from './visitor.ts';

afterEach(() => void vi.useRealTimers());

test('a code is the time and four digits that nobody can guess', () => {
  // Months count from 0, so this is 5 March, 07:04:09.
  vi.useFakeTimers({ now: new Date(2026, 2, 5, 7, 4, 9) });
  const codes = Array.from({ length: 50 }, generateVisitorId);
  for (const code of codes) expect(code).toMatch(/^2603-0507-0409-[1-9]\d{3}$/);
  // Fifty draws from 9000 may repeat by chance.
  expect(new Set(codes).size).toBeGreaterThan(40);
});

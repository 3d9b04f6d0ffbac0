import { expect, test } from 'vitest';
import { applyDigitMask, cursorAfterMask } from './digitMask.ts';

test.each([
  ['2603050746121234', '2603-0507-4612-1234'],
  ['26030', '2603-0'],
  ['2603-', '2603'],
  ['code: 2603 0507 4612 1234 99', '2603-0507-4612-1234'],
  ['abc', '']
])('fits %j into a link code', (typed, masked) => {
  expect(applyDigitMask(typed, '####-####-####-####')).toBe(masked);
});

test('keeps the cursor behind the digit that was typed', () => {
  expect(cursorAfterMask('2603-0507', 2)).toBe(2);
  expect(cursorAfterMask('2603-0507', 5)).toBe(6);
});

/*
 * Checks the rows made from a number range, and where the Up and Down keys lead.
 */
import { expect, test, vi } from 'vitest';
import { rangeItems, stepRow } from './tvPicker.ts';

test.each([
  [1, 3, 1, '%', '1% 2% 3%'],
  [0, 0.4, 0.1, '', '0 0.1 0.2 0.3 0.4'],
  [0.1, 0.3, 0.1, '', '0.1 0.2'],
  [5, 1, 1, '', '']
])('from %d to %d by %d%s the rows are %j', (min, max, step, unit, labels) => {
  // Values are rounded to four decimals, so 3 * 0.1 reads as 0.3.
  expect(rangeItems(min, max, step, unit).map(({ label }) => label).join(' ')).toBe(labels); // prettier-ignore
});

test('an endless range is cut, with a warning', () => {
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {});
  expect(rangeItems(1, 5000, 1, '').at(-1)?.value).toBe(2000);
  // Step 0 makes the count infinite, so this warns too, though one row remains.
  expect(rangeItems(1, 10, 0, '')).toHaveLength(1);
  expect(warn).toHaveBeenCalledTimes(2);
});

// No row (-1) counts as row 0, so Down leads to 1.
test.each([
  [0, -1, 3, 0],
  [2, 1, 3, 2],
  [-1, -1, 3, 0],
  [-1, 1, 3, 1],
  [-1, 1, 1, 0]
] as const)('from row %d by %d among %d rows the keys lead to row %d', (index, direction, count, row) => {
  expect(stepRow(index, direction, count)).toBe(row);
});

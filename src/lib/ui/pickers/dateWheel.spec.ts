/*
 * Checks which rows the date wheels offer, how a date is fitted between limits, and how a wished
 * day outlasts shorter months. The clock is fixed, since default limits and the left-out year
 * depend on today.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { formatDate } from '#lib/multi/utils/days.ts';
import { clampDate, dateLimits, dayRows, displayDate, monthRows, parseDate, turnDate, yearRows } from './dateWheel.ts';

// Months count from 0 here, so today is 19 December 2026.
beforeEach(() => void vi.useFakeTimers({ now: new Date(2026, 11, 19) }));
afterEach(() => void vi.useRealTimers());

const values = (rows: { value?: number }[]) => [rows[0]!.value, rows.at(-1)!.value];

test('without limits the wheels run from 100 years ago until in 10 years', () => {
  const limits = dateLimits();
  expect(values(yearRows(limits))).toEqual([1926, 2036]);
  // The first year begins at the lower limit's month, which leaves December alone.
  expect(values(monthRows(1926, limits))).toEqual([12, 12]);
  expect(values(dayRows(1926, 12, limits))).toEqual([19, 31]);
  expect(values(monthRows(2036, limits))).toEqual([1, 12]);
  expect(values(dayRows(2036, 12, limits))).toEqual([1, 19]);
  expect(values(dayRows(2028, 2, limits))).toEqual([1, 29]);
});

// Year, month and day are clamped in turn: 1920-06-25 moves to 1926, whose only month is 12, and
// day 25 fits in 19 to 31. Limits without three parts fall back to the defaults.
test.each([
  ['1920-06-25', undefined, undefined, '1926-12-25'],
  ['2024-02-30', undefined, undefined, '2024-03-01'],
  ['2027-05-05', undefined, '2026-04-20', '2026-04-05'],
  ['2026-04-30', '2026-04-10', '2026-04-20', '2026-04-20'],
  ['2026-04-30', 'soon', '2026', '2026-04-30']
])('%s between %s and %s opens at %s', (value, min, max, expected) => {
  expect(formatDate(clampDate(parseDate(value)!, dateLimits(min, max)))).toBe(expected);
});

test('the 31st survives a turn past February', () => {
  const limits = dateLimits();
  const january = { year: 2025, month: 1, day: 31 };
  // The wish still holds day 31 here; only clampDate shortens it to 28.
  const february = turnDate(january, 'month', 2, limits);
  expect(clampDate(february, limits)).toEqual({ year: 2025, month: 2, day: 28 });
  expect(clampDate(turnDate(february, 'month', 3, limits), limits).day).toBe(31);
  // Choosing a day replaces the wished 31, so March keeps 27.
  const chosenThere = turnDate(february, 'day', 27, limits);
  expect(clampDate(turnDate(chosenThere, 'month', 3, limits), limits).day).toBe(27);
});

test.each([
  ['2026-03-05', 'default', '05 March'],
  ['2023-3-5', 'default', '05 March 2023'],
  ['2024-02-30', 'dd/mm/yyyy', '30/02/2024'],
  ['2024-03', 'default', ''],
  [undefined, 'default', '']
] as const)('%s reads as "%s"', (value, format, expected) => {
  expect(displayDate(value, format)).toBe(expected);
});

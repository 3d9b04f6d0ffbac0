import { expect, test } from 'vitest';
import { describeRange, inOrder, presetRange } from './dateRange.ts';

test.each([
  ['today', false, '31 May 2025 → 31 May 2025 · 1 day'],
  ['7d', false, '25 May 2025 → 31 May 2025 · 7 days'],
  ['30d', false, '2 May 2025 → 31 May 2025 · 30 days'],
  ['3m', false, '3 Mar 2025 → 31 May 2025 · 90 days'],
  ['today', true, '31 May 2025 → 1 Jun 2025 · 2 days'],
  ['7d', true, '26 May 2025 → 1 Jun 2025 · 7 days'],
  ['6m', true, '1 Dec 2024 → 1 Jun 2025 · 183 days']
] as const)('late on 31 May, %s (with tomorrow: %s) is %s', (preset, endsTomorrow, text) => {
  expect(describeRange(presetRange(preset, endsTomorrow, new Date(2025, 4, 31, 23, 30)))).toBe(text);
});

test('a range that ends before it starts is turned round', () => {
  expect(inOrder({ start: '2025-03-09', end: '2025-03-03' })).toEqual({ start: '2025-03-03', end: '2025-03-09' });
});

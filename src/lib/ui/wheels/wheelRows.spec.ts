import { expect, test } from 'vitest';
import { nearestOption, rowAt, rowInBand, rowOffsets, stepOption, type WheelRow } from './wheelRows.ts';

const group: WheelRow = { kind: 'group', label: 'Family' };
const gap: WheelRow = { kind: 'gap', label: '' };
const option: WheelRow = { label: 'Son' };
const rows = [group, option, option, gap, group, option];

test('rows of different heights lie below each other, and may overlap', () => {
  expect(rowOffsets(rows, 48, 16)).toEqual([0, 48, 96, 144, 160, 208]);
  expect(rowOffsets(rows, 48, -5)).toEqual([0, 48, 96, 144, 139, 187]);
});

test.each([
  [-10, 0],
  [23, 0],
  [24, 1],
  [71, 1],
  [72, 2],
  [500, 2]
])('scrolled by %i pixels, row %i is in the band', (scrollTop, row) => {
  expect(rowInBand([0, 48, 96], scrollTop)).toBe(row);
});

test.each([
  [-1, 0],
  [47, 0],
  [48, 1],
  [141, 4]
])('a press at %i pixels is on row %i', (position, row) => {
  expect(rowAt(rowOffsets(rows, 48, -5), position)).toBe(row);
});

test('only options are chosen, rather the one below', () => {
  expect(rows.map((_, index) => nearestOption(rows, index))).toEqual([1, 1, 2, 2, 5, 5]);
  expect(nearestOption([group], 0)).toBe(-1);
  expect([stepOption(rows, 2, 1), stepOption(rows, 5, 1), stepOption(rows, 5, -1), stepOption(rows, 1, -1)]).toEqual([
    5, 5, 2, 1
  ]);
});

import { expect, test } from 'vitest';
import { emptyPin, pastePin, readTyped, type PasteFilter } from './pin.ts';

test.each<[string, number, PasteFilter, string, number]>([
  ['12 34 56', 0, 'anyCharacter', '123456', 5],
  ['12-34-56', 0, 'digitsOnly', '123456', 5],
  ['12-34-56', 0, 'anyCharacter', '12-34-', 5],
  ['123456', 3, 'digitsOnly', '...123', 5],
  ['12', 1, 'digitsOnly', '.12...', 3],
  ['none', 2, 'digitsOnly', '......', 2]
])('%j pasted into box %i, %s', (text, index, filter, boxes, next) => {
  const pasted = pastePin(emptyPin(), index, text, filter);
  expect(pasted.pin.map((character) => character || '.').join('')).toBe(boxes);
  expect(pasted.next).toBe(next);
});

test.each([
  ['', '4', '4'],
  ['1', '14', '4'],
  ['1', '41', '4'],
  ['1', '11', '1'],
  ['1', '', ''],
  ['', '123456', '123456']
])('a box with %j that then holds %j means %j', (before, typed, meant) => {
  expect(readTyped(before, typed)).toBe(meant);
});

/*
 * Checks where the arrows lead from a tile inside a grid or list, at its edges and round its ends.
 */
import { expect, test } from 'vitest';
import { neighbours, numberedIds } from './neighbours.ts';

const ids = numberedIds('', 6);

// From 3, down would be 7, which doesn't exist, so the last tile takes it; 5 is in the last row
// already and names itself.
test.each([
  [1, 'down', '5'],
  [3, 'down', '5'],
  [5, 'down', '5'],
  [3, 'right', '3'],
  [5, 'right', '5'],
  [4, 'left', '4'],
  [5, 'up', '1'],
  [2, 'up', '2']
])('among six tiles in rows of four, %i leads %s to %s', (index, direction, target) => {
  expect(neighbours(ids, index, { columns: 4 })[`data-${direction}-focus-id`]).toBe(target);
});

// A neighbour beats the way out: tile 1 has tile 0 to its left, so its container is cleared.
test('the ways out count at the edges only', () => {
  const [first, second] = [0, 1].map((index) => neighbours(ids, index, { columns: 4, leftContainerFocusId: 'bar' }));
  expect(first).toMatchObject({ 'data-left-container-focus-id': 'bar' });
  expect(first!['data-left-focus-id']).toBeUndefined();
  expect(second).toMatchObject({ 'data-left-focus-id': '0', 'data-left-container-focus-id': undefined });
});

// Up isn't among the wrapping arrows, so from the first tile it stays there.
test('a list that wraps fades out at one end and in at the other', () => {
  const [first, last] = [0, 5].map((index) => neighbours(ids, index, { wraps: ['down'] }));
  expect(last).toMatchObject({ 'data-down-focus-id': '0', 'data-down-focus-fade-out-down': 'true' });
  expect(first).toMatchObject({ 'data-up-focus-id': '0', 'data-focus-fade-in-down': 'true' });
});

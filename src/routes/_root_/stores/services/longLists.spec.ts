import { expect, test, vi } from 'vitest';
import { fetchWholeList } from './listen.ts';

type Limits = { most?: number; after?: number };

/** A list of 2000 records; a query is nothing but its limits. */
vi.mock('./backend.ts', () => ({
  loadReads: async () => ({
    query: (...parts: Limits[]) => Object.assign({}, ...parts),
    limit: (most: number) => ({ most }),
    startAfter: ({ index }: { index: number }) => ({ after: index }),
    getDocs({ most = Infinity, after = -1 }: Limits) {
      const all = Array.from({ length: 2000 }, (_, index) => ({ index, ref: { id: `${index}` }, data: () => ({}) }));
      const docs = all.slice(after + 1, after + 1 + most);
      largestAnswer = Math.max(largestAnswer, docs.length);
      return { docs, size: docs.length };
    }
  })
}));
let largestAnswer = 0;

test('two thousand records never hold up the page', async () => {
  // A slow phone, on which each record takes a millisecond.
  let [now, lastTurn, longestTask] = [0, 0, 0];
  vi.spyOn(performance, 'now').mockImplementation(() => now);
  function normalize() {
    if (now === lastTurn) setTimeout(() => (lastTurn = now));
    longestTask = Math.max(longestTask, ++now - lastTurn);
    return { data: {} as { id: string }, updates: null };
  }

  const records = await fetchWholeList({ query: () => ({}) as never, normalize });
  expect(records.map(({ id }) => Number(id))).toEqual([...Array(2000).keys()]);
  expect(longestTask).toBeLessThan(50);
  expect(largestAnswer).toBeLessThanOrEqual(300);
});

import { get, writable } from 'svelte/store';
import { expect, test } from 'vitest';
import { createPaging } from './paging.ts';

function aList() {
  const hasMore = writable(false);
  const paging = createPaging<number>(hasMore);
  const shown: string[] = [];
  const asked: { after: number; answer(records: string[], end?: number): void; fail(error: Error): void }[] = [];
  const more = () =>
    paging.addPage<string>(
      (after) =>
        new Promise((resolve, fail) =>
          asked.push({ after, answer: (records, end) => resolve({ records, end }), fail })
        ),
      (records) => shown.push(...records),
      () => {}
    );
  return { hasMore, paging, shown, asked, more };
}

test('a page for a list that was replaced meanwhile is dropped, and ends nothing', async () => {
  const { hasMore, paging, shown, asked, more } = aList();
  paging.restart(20);
  const old = more();
  paging.restart(21);
  const fresh = [more(), more()];
  asked[1]!.answer(['fresh'], 41);
  asked[0]!.answer(['old']);
  expect(await Promise.all([old, ...fresh])).toEqual([true, true, true]);
  expect([shown, asked.map(({ after }) => after), get(hasMore)]).toEqual([['fresh'], [20, 21], true]);
});

test('a page that failed is asked for again', async () => {
  const { paging, shown, asked, more } = aList();
  paging.restart(20);
  const first = more();
  asked[0]!.fail(new Error('No answer'));
  expect(await first).toBeNull();
  const second = more();
  asked[1]!.answer(['last']);
  expect([await second, asked[1]!.after, shown]).toEqual([false, 20, ['last']]);
});

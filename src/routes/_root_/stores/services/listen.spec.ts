/*
 * Checks that a long list is read completely page by page, and that records completed on reading
 * are written back once and only for the person who read them. A fake server hands out numbered
 * records, `transact` is merely counted or held, and fake timers drive the time limit and the
 * background queue.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { normalizeDevice } from '../records/normalizers.ts';
import { endSessionOfPerson } from '../records/session.ts';
import { NoAnswerError } from './inTime.ts';
import { fetchWholeList } from './listen.ts';

type Page = { limit: number; after?: { id: string } };

const server = vi.hoisted(() => ({ count: 0, isSilent: false, transact: vi.fn<() => Promise<void>>() }));

vi.mock('./writes.ts', () => ({ transact: server.transact }));
vi.mock('./backend.ts', () => ({
  loadReads: async () => ({
    // Parts merge into one flat object, so `getDocs` finds `limit` and `after` on it.
    query: (...parts: object[]) => Object.assign({}, ...parts),
    limit: (limit: number) => ({ limit }),
    startAfter: (after: object) => ({ after }),
    getDocs({ limit, after }: Page) {
      if (server.isSilent) return new Promise(() => {});
      // An id is also a position: after "99" the next page starts at 100.
      const start = after ? Number(after.id) + 1 : 0;
      const docs = Array.from({ length: server.count }, (_, index) => String(index))
        .slice(start, start + limit)
        .map((id) => ({ id, ref: { id, parent: { path: 'devices' } }, data: () => ({}) }));
      return { docs, size: docs.length };
    }
  })
}));

const query = () => ({}) as never;
const onWriteBackFailed = vi.fn();
const readIncomplete = () => fetchWholeList({ query, normalize: normalizeDevice, onWriteBackFailed });

/** Lets the next write hang. */
function holdWrite() {
  // Settle it before the test ends: all write-backs share one queue, and a hanging one holds up
  // the rest.
  const write = { succeed() {}, fail(_error: object) {} };
  server.transact.mockReturnValueOnce(new Promise((succeed, fail) => Object.assign(write, { succeed, fail })));
  return write;
}

beforeEach(() => {
  vi.useFakeTimers();
  Object.assign(server, { count: 2, isSilent: false });
  server.transact.mockReset();
});
afterEach(() => void vi.useRealTimers());

// 750 takes four pages: 100, 300, 300 and 50. Exactly 100 fills the first, so an empty second one
// ends the list.
test.each([0, 100, 101, 750])('reads a list of %i records, each once', async (count) => {
  server.count = count;
  const records = await fetchWholeList<{ id: string }>({ query });
  expect(records.map(({ id }) => Number(id))).toEqual([...Array(count).keys()]);
});

test('gives a silent line up after ten seconds', async () => {
  server.isSilent = true;
  const onFailure = vi.fn();
  fetchWholeList({ query }).catch(onFailure);
  await vi.advanceTimersByTimeAsync(10_000);
  expect(onFailure).toHaveBeenCalledWith(expect.any(NoAnswerError));
});

test('completes a record once, however often it is read meanwhile', async () => {
  const write = holdWrite();
  for (let round = 0; round < 3; round++) await readIncomplete();
  write.succeed();
  await vi.runAllTimersAsync();
  // One write for each of the two records: the later rounds find both paths still waiting.
  expect(server.transact).toHaveBeenCalledTimes(2);
});

test('neither writes nor is refused for the next person what the last one has read', async () => {
  const write = holdWrite();
  await readIncomplete();
  await vi.runAllTimersAsync();
  endSessionOfPerson();
  write.fail({ code: 'permission-denied' });
  await vi.runAllTimersAsync();
  // The second record was queued under the ended session, so its turn passes without a write.
  expect(server.transact).toHaveBeenCalledTimes(1);

  await readIncomplete();
  await vi.runAllTimersAsync();
  // 1 + 2: had the late refusal been remembered, this would stay at 1.
  expect(server.transact).toHaveBeenCalledTimes(3);
  expect(onWriteBackFailed).not.toHaveBeenCalled();
});

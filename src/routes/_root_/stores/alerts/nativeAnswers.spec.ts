import { beforeEach, expect, test, vi } from 'vitest';
import { flushNativeResponseQueue } from './nativeAnswers.ts';

const plugin = vi.hoisted(() => ({ queue: [] as object[], canClear: true }));

vi.mock('#lib/app-template/plugins/toviraAlerts.ts', () => ({
  ToviraAlerts: {
    getFirestoreQueue: async () => ({ queue: [...plugin.queue] }),
    async clearFirestoreQueue() {
      if (!plugin.canClear) throw new Error('Busy');
      plugin.queue = [];
    }
  }
}));
vi.mock('#lib/app-template/stores/model.ts', async (original) => ({
  ...(await original<object>()),
  isTvDevice: (await import('svelte/store')).readable(true)
}));
vi.mock('#lib/multi/utils/build.ts', async (original) => ({ ...(await original<object>()), addressOf: String }));

let posted: string[];
/** What the endpoint answers next; after that, success. */
let statuses: number[];

const answer = (...actions: string[]) =>
  plugin.queue.push(...actions.map((userAction) => ({ routineId: 'pills', userAction })));

beforeEach(() => {
  vi.useFakeTimers();
  [posted, statuses] = [[], []];
  vi.stubGlobal('fetch', async (_: string, { body }: { body: string }) => {
    posted.push(JSON.parse(body).userAction);
    return { status: statuses.shift() ?? 200 };
  });
});

test.each([
  [200, ['snoozed', 'taken']],
  [400, ['snoozed', 'taken']],
  [408, ['snoozed', 'snoozed', 'taken']],
  [429, ['snoozed', 'snoozed', 'taken']],
  [503, ['snoozed', 'snoozed', 'taken']]
])('a TV whose first answer meets %i posts %j', async (status, expected) => {
  answer('snoozed', 'taken');
  statuses = [status];
  await flushNativeResponseQueue();
  await vi.advanceTimersByTimeAsync(60_000);
  expect(posted).toEqual(expected);
});

test('an answer that the endpoint fails at holds up no other alarm', async () => {
  answer('snoozed', 'taken');
  plugin.queue.push({ routineId: 'drops', userAction: 'skipped' });
  statuses = [500];
  await flushNativeResponseQueue();
  await vi.advanceTimersByTimeAsync(60_000);
  expect(posted).toEqual(['snoozed', 'skipped', 'snoozed', 'taken']);
});

test('an answer counts once when the plugin fails to clear its queue', async () => {
  plugin.canClear = false;
  answer('snoozed');
  await flushNativeResponseQueue();
  answer('snoozed');
  plugin.canClear = true;
  await flushNativeResponseQueue();
  answer('snoozed', 'taken');
  await flushNativeResponseQueue();
  expect(posted).toEqual(['snoozed', 'snoozed', 'snoozed', 'taken']);
});

import { beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { persistedSyncStore } from '#lib/multi/reimplement/persistedStore.ts';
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
let alarms: (string | null)[];
let isOnline: boolean;
/** What the endpoint answers next; after that, success. */
let statuses: number[];

const answer = (...actions: string[]) =>
  plugin.queue.push(...actions.map((userAction) => ({ routineId: 'pills', userAction })));

// The TV has been on for a while.
beforeAll(flushNativeResponseQueue);
beforeEach(() => {
  vi.useFakeTimers();
  [posted, alarms, statuses, isOnline] = [[], [], [], true];
  vi.stubGlobal('fetch', async (_: string, { body }: { body: string }) => {
    if (!isOnline) throw new TypeError('Failed to fetch');
    const { userAction, scheduleId } = JSON.parse(body);
    posted.push(userAction);
    alarms.push(scheduleId);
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

test.each([
  [29, {}, [null]],
  [31, {}, []],
  [31, { scheduleId: 'dose' }, ['dose']],
  [31, { alarmId: 'snooze::dose' }, ['dose']],
  // By an id of the plugin's own the endpoint finds no occurrence, and must not look for another one.
  [31, { alarmId: 'dose' }, ['dose']],
  // The clock was fast and has been set right.
  [-10, {}, []],
  [-24 * 60, { alarmId: 'dose' }, ['dose']]
])(
  'without a network for %i minutes by its clock, a TV posts an answer with %j for %j',
  async (minutes, own, expected) => {
    isOnline = false;
    plugin.queue.push({ routineId: 'pills', userAction: 'taken', ...own });
    await flushNativeResponseQueue();
    vi.setSystemTime(Date.now() + minutes * 60_000);
    isOnline = true;
    await vi.advanceTimersByTimeAsync(60_000);
    expect(alarms).toEqual(expected);
  }
);

test('an answer that an older release kept counts only for the alarm that it names', async () => {
  const answers = [{}, { alarmId: 'dose' }].map((own) => ({ routineId: 'pills', userAction: 'taken', ...own }));
  persistedSyncStore<object[]>('stores.nativeAnswers.tvAnswers', []).set(answers);
  await flushNativeResponseQueue();
  expect(alarms).toEqual(['dose']);
});

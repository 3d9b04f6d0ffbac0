import { get } from 'svelte/store';
import { expect, test, vi } from 'vitest';
import { getDeviceTimezone, noteZones } from '../records/clocks.ts';
import { routines, seniorZones } from '../records/declarations.ts';
import type { DeviceRecord, Routine } from '../records/types.ts';
import { listenToList } from '../services/listen.ts';
import { reorderRoutines, syncRoutines } from './routines.ts';

vi.mock('../services/listen.ts', () => ({ listenToList: vi.fn(() => () => {}) }));
const writes = vi.hoisted(() => [] as (() => void)[]);
vi.mock('../services/writes.ts', () => ({ updateRecords: () => new Promise<void>((done) => writes.push(done)) }));

test('a routine without a time zone is shown by her clock, and never tells where she lives', async () => {
  const stop = syncRoutines('her');
  const tell = vi.mocked(listenToList).mock.calls[0]![1] as (list: Routine[]) => void;
  const old = { id: 'old', seniorProfileId: 'her', timezone: '', time: '08:00', sortOrderValue: 0 } as Routine;
  // With every change of another one it comes again.
  for (const title of ['Drink', 'Drink tea']) tell([old, { ...old, id: 'other', title }]);
  expect(get(routines)).toMatchObject([{ timezone: getDeviceTimezone() }, { timezone: getDeviceTimezone() }]);
  expect(get(seniorZones)).toEqual({});

  const phone = { timezone: 'Asia/Kolkata', linkedSeniors: { her: { linkedViaCode: 'auto-phone' } } };
  noteZones('her', { devices: [phone as unknown as DeviceRecord] });
  await Promise.resolve();
  expect(get(routines)).toMatchObject([{ timezone: 'Asia/Kolkata' }, { timezone: 'Asia/Kolkata' }]);
  stop();
});

test("on a slow line the server's news of one move doesn't undo the next", async () => {
  const stop = syncRoutines('her');
  const news = vi.mocked(listenToList).mock.lastCall![1] as (list: Routine[]) => void;
  const tell = (order: string) =>
    news([...order].map((id, sortOrderValue) => ({ id, seniorProfileId: 'her', time: '', sortOrderValue }) as Routine));
  const shown = () => get(routines).map(({ id }) => id);
  tell('abc');
  const moves = [
    ['c', 'b'],
    ['c', 'a']
  ].map(([up, down], index) =>
    reorderRoutines([
      { id: up!, sortOrderValue: 1 - index },
      { id: down!, sortOrderValue: 2 - index }
    ])
  );
  tell('acb');
  expect(shown()).toEqual(['c', 'a', 'b']);
  // Meanwhile somebody else moves one, too.
  tell('bca');
  expect(shown()).toEqual(['c', 'a', 'b']);
  vi.useFakeTimers();
  for (const done of writes) done();
  await Promise.all(moves);
  await vi.advanceTimersByTimeAsync(5000);
  expect(shown()).toEqual(['b', 'c', 'a']);
  stop();
  vi.useRealTimers();
});

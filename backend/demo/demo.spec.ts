// @vitest-environment node
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, expect, it, vi } from 'vitest';
import {
  normalizeDevice,
  normalizeProfile,
  normalizeProfileLink,
  normalizeRoutine,
  normalizeRoutineSchedule,
  normalizeVitalReading
} from '#stores/records/normalizers.ts';
import type { Fields } from '../firestore/documents.ts';
import { startBackend } from '../main.ts';

const normalizers = {
  profiles: normalizeProfile,
  profileLinks: normalizeProfileLink,
  devices: normalizeDevice,
  routines: normalizeRoutine,
  routineSchedules: normalizeRoutineSchedule,
  vitalReadings: normalizeVitalReading
};
const collections = [...Object.keys(normalizers), 'activityEvents', 'alertScheduleDevices', 'caregiverNotes'];

/** Starts a backend, and gives what it holds and has sent by then. */
async function start(folder: string | null) {
  const backend = await startBackend({ port: 0, folder });
  const ask = async (path: string) => (await fetch(`http://localhost:${backend.port}/__local/${path}`)).json();
  const all: Record<string, Fields[]> = { outbox: await ask('outbox') };
  for (const name of collections) all[name] = await ask(`documents/${name}`);
  await backend.close();
  return all;
}

function setClock(moment: string, zone = 'UTC') {
  vi.stubEnv('TZ', zone);
  vi.useFakeTimers({ toFake: ['Date'], now: new Date(moment) });
}

afterEach(() => void vi.useRealTimers().unstubAllEnvs());

it.each([
  ['2027-01-04T00:00:20', 'UTC'],
  ['2027-03-28T07:59:00', 'Europe/Berlin'], // Clocks have changed that night.
  ['2027-06-16T15:00:00', 'Pacific/Auckland'],
  ['2027-11-13T23:45:00', 'America/New_York']
])('begins on %s in %s with a month that is over, and in peace', { timeout: 60_000 }, async (moment, zone) => {
  setClock(moment, zone);
  const all = await start(null);
  const minutesAhead = ({ scheduledTime }: Fields) => (Date.parse(scheduledTime as string) - Date.now()) / 60_000;
  const past = all.routineSchedules!.filter((one) => minutesAhead(one) <= 0);
  const ahead = all.routineSchedules!.filter((one) => minutesAhead(one) > 0);

  expect(all.outbox).toEqual([]);
  expect(new Set(past.map(({ status }) => status))).toEqual(new Set(['executed', 'timeout']));
  expect(Math.min(...past.map(minutesAhead))).toBeLessThan(-30 * 24 * 60);
  expect(Math.min(...ahead.map(minutesAhead))).toBeGreaterThanOrEqual(29);
  for (const { id } of all.routines!.filter(({ isActive }) => isActive)) {
    for (const list of [past, ahead]) expect(list.map(({ routineId }) => routineId)).toContain(id);
  }
  expect(new Set(all.routines!.map(({ routineTypeCode }) => routineTypeCode)).size).toBe(6);
  expect(new Set(all.vitalReadings!.map(({ type }) => type)).size).toBe(7);

  const told = (verbs: RegExp) => all.activityEvents!.filter(({ type }) => verbs.test(type as string)).length;
  expect(told(/taken|completed|confirmed|acknowledged/)).toBe(past.filter((one) => one.userAction === 'taken').length);
  expect(told(/missed/)).toBe(past.filter(({ status }) => status === 'timeout').length);
  expect(told(/vital_recorded/)).toBe(all.vitalReadings!.length);
  expect(told(/vital_alert/)).toBe(2);

  // The app would write back whatever a record lacks.
  for (const [name, normalize] of Object.entries(normalizers)) {
    expect(all[name]!.flatMap((record) => normalize(record).updates ?? [])).toEqual([]);
  }
});

it('changes nothing at a second start', { timeout: 60_000 }, async () => {
  const folder = mkdtempSync(join(tmpdir(), 'demo-'));
  setClock('2027-02-10T12:10:00');
  expect(await start(folder)).toEqual(await start(folder));
  rmSync(folder, { recursive: true });
});

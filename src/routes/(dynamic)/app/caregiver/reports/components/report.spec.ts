import { afterEach, expect, test, vi } from 'vitest';
import type { RoutineSchedule, VitalReading } from '#stores/records/types.ts';
import { countAdherence, percentTaken } from '#stores/routines/adherence.ts';
import { buildPillTrackerDays, countTakenStreak, missedUnit, rangeFromPeriod, verdictOf } from './report.ts';
import { trends } from './trends.ts';

const aDose = (time: string, own: Partial<RoutineSchedule>) =>
  ({ scheduledTime: new Date(time), status: 'upcoming', userAction: 'none', ...own }) as RoutineSchedule;
const taken = { status: 'executed', userAction: 'taken' } as const;
const missed = { status: 'timeout' } as const;

afterEach(() => vi.unstubAllEnvs());

test.each<[string, string, Partial<RoutineSchedule>, number, number]>([
  ['taken', '05T08', taken, 1, 0],
  ['taken early', '05T20', taken, 1, 0],
  ['skipped', '05T08', { status: 'executed', userAction: 'skipped' }, 0, 1],
  ['timed out', '05T08', missed, 0, 1],
  ['failed', '05T08', { status: 'failed' }, 0, 1],
  ['open for days', '02T08', {}, 0, 1],
  ['put off', '05T08', { status: 'snoozed' }, 0, 0],
  ['not yet due', '05T20', {}, 0, 0],
  ['cancelled', '02T08', { status: 'cancelled' }, 0, 0],
  ['an unanswered reminder of a visit', '05T08', { ...missed, isAdvanceReminder: true }, 0, 0],
  ['a test', '05T08', { ...taken, isTestMode: true }, 0, 0],
  ['deleted', '05T08', { ...missed, isDeleted: true }, 0, 0],
  ['a note', '05T08', { ...taken, alertType: 'note' }, 0, 0]
])('counts an occurrence that is %s', (_, time, own, taken, missed) => {
  const noon = new Date('2026-03-05T12:00').getTime();
  expect(countAdherence([aDose(`2026-03-${time}:00`, own)], noon)).toEqual({ taken, missed, total: taken + missed });
});

test.each([
  [179, 200, 90, 'Excellent'],
  [7, 10, 70, 'Good'],
  [2, 3, 67, 'Needs Attention']
])('%i of %i doses make %i %%: %s', (taken, total, score, word) => {
  expect(percentTaken({ taken, total, missed: total - taken })).toBe(score);
  expect(verdictOf(score).word).toBe(word);
});

test.each([
  ['spring', '2026-03', '23:30'],
  ['autumn', '2026-10', '00:30']
])('doses near midnight stay on their days across the clock change in %s', (_, month, time) => {
  vi.stubEnv('TZ', 'Europe/Berlin');
  const on = (day: number, own: Partial<RoutineSchedule>) => aDose(`${month}-${day}T${time}`, own);
  const today = new Date(`${month}-30T00:00`);
  const doses = [on(23, missed), on(24, taken), on(25, missed), on(27, missed), on(27, taken), on(30, taken)];
  const days = buildPillTrackerDays(doses, 7, today);
  expect(days.map(({ date, state }) => `${date.getDate()} ${state}`)).toEqual([
    '24 taken',
    '25 missed',
    '26 no-data',
    '27 taken',
    '28 no-data',
    '29 no-data',
    '30 today-taken'
  ]);
  expect(countTakenStreak(days)).toBe(2);
  expect([missedUnit(1, days), missedUnit(3, days)]).toEqual(['day', 'doses']);
  expect(rangeFromPeriod(7, today)).toEqual({ start: `${month}-23`, end: `${month}-30` });
});

test('a reading without a value is neither the lowest nor part of the average', () => {
  const readings = [100, 0, 121.5].map((glucose) => ({ glucose }) as VitalReading);
  expect(trends.glucose.figuresOf(readings)).toEqual({ Avg: 111, Peak: 121.5, Low: 100 });
});

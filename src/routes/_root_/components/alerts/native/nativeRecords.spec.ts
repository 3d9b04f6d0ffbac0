import { expect, test } from 'vitest';
import { scheduleIdOfAlarm } from '#stores/alerts/nativeAnswers.ts';
import type { Routine } from '#stores/records/types.ts';
import { toNativeRoutines } from './nativeRecords.ts';

const aRoutine = (own: object) =>
  ({
    id: 'r',
    isActive: true,
    routineTypeCode: 'medication',
    time: '08:00',
    frequencyType: 'every-day',
    ...own
  }) as Routine;

test.for([
  [{ frequencyType: 'every-x-hours', intervalValue: 8 }, { subtitle: 'Every 8 hours - 08:00 - General medication' }],
  [{}, { title: 'Medication Reminder', timezone: 'UTC', intervalValue: 0, specificDatesMs: '', endDateMs: 0 }],
  [
    { specificDates: [{ seconds: 2, nanoseconds: 0 }, null], endDate: new Date(5000) },
    { specificDatesMs: '2000,0', endDateMs: 5000 }
  ]
] as const)('the plugin gets %j as %j', ([own, expected]) => {
  const routines = [aRoutine({ isActive: false }), aRoutine(own), aRoutine({ isDeleted: true })];
  expect(toNativeRoutines(routines)).toMatchObject([expected]);
});

test.for([
  ['abc', 'abc'],
  ['snooze::abc', 'abc'],
  ['note-fcm::xyz', 'xyz'],
  ['abc::2', 'abc'],
  ['snooze', '']
] as const)('the alarm %s belongs to the occurrence "%s"', ([alarmId, scheduleId]) => {
  expect(scheduleIdOfAlarm(alarmId)).toBe(scheduleId);
});

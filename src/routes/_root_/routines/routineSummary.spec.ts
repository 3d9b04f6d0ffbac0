import { expect, test } from 'vitest';
import type { Routine } from '#stores/records/types.ts';
import { getRoutineSummary, getRoutineTimeText } from './routineSummary.ts';
import { frequencyText } from './schedule.ts';

const aRoutine = (own: Partial<Routine>) =>
  ({ title: 'Title', details: '', time: '08:00', frequencyType: 'every-day', meds: [], vitals: [], ...own }) as Routine;

const aspirin = { id: '1', name: 'Aspirin', amount: '1', type: 'tablet', dose: '100 mg' };
const vitaminD = { id: '2', name: 'Vitamin D', amount: '2', type: 'capsule', dose: '' };

test.each<[Partial<Routine>, string]>([
  [
    { routineTypeCode: 'medication', meds: [aspirin, vitaminD] },
    'Aspirin 1 tablet, 100 mg, Vitamin D 2 capsule · 08:00 · Daily'
  ],
  [{ routineTypeCode: 'medication' }, 'Title'],
  [
    { routineTypeCode: 'daily-habit', habitCategory: 'short-walk', frequencyType: 'one-time-only', time: '' },
    'Short Walk · "Title" · 08:00 · One-time'
  ],
  [
    { routineTypeCode: 'health-measurement', measurementType: 'weight', frequencyType: 'select-days' },
    'Weight reminder · 08:00 · Selected days'
  ],
  [
    { routineTypeCode: 'safety-check-in', checkInWindow: 'evening' },
    '"Check-in" · 🌙 Evening 18:30–21:00 · retry 30 min–6 hr randomly · notify after 5 attempts'
  ],
  [
    { routineTypeCode: 'safety-check-in', checkInWindow: 'specific-time', time: '9:30', checkInRetryMinMin: 90 },
    '"Check-in" · 09:30 · retry 1 hr 30 min–6 hr randomly · notify after 5 attempts'
  ],
  [
    {
      routineTypeCode: 'scheduled-routine',
      meds: [vitaminD],
      vitals: [{ id: '1', type: 'weight' }],
      details: 'Not shown',
      frequencyType: 'every-x-hours',
      intervalValue: 4
    },
    'Vitamin D 2 capsule · Weight · 08:00 · Every 4 hours'
  ],
  [
    {
      routineTypeCode: 'doctor-appointment',
      appointmentDoctor: 'Dr. Weber',
      appointmentDate: '2026-03-02',
      appointmentTime: '10:30',
      appointmentReminderTemplate: 'far-away'
    },
    'Dr. Weber · 2026-03-02 at 10:30 · Far Away reminders'
  ],
  [{ routineTypeCode: 'of-tomorrow' as never, details: 'Details' }, 'Details']
])('%o is summed up as %s', (own, summary) => {
  expect(getRoutineSummary(aRoutine(own))).toBe(summary);
});

test('a check-in shows its span, any other routine its hour', () => {
  expect(getRoutineTimeText(aRoutine({ routineTypeCode: 'safety-check-in', checkInWindow: 'morning' }))).toContain('–');
  expect(getRoutineTimeText(aRoutine({ routineTypeCode: 'medication', time: '8:5' }))).toBe('08:05');
});

test('each place names a frequency in its own words', () => {
  const everyThreeDays = { frequencyType: 'every-x-days', intervalValue: 3 };
  expect(frequencyText('row', everyThreeDays)).toBe('Every 3 days');
  expect(frequencyText('card', everyThreeDays)).toBe('Every X days');
  const onSomeDays = { frequencyType: 'select-days', selectedDays: ['monday', 'friday', 'someday'] };
  expect(frequencyText('row', onSomeDays)).toBe('Mon, Fri, someday');
  expect(frequencyText('summary', onSomeDays)).toBe('Selected days');
});

import { expect, onTestFinished, test, vi } from 'vitest';
import { seniorZones } from '#stores/records/declarations.ts';
import type { ActivityEvent } from '#stores/records/types.ts';
import { activityDescription, activityDetailLines, activityTime } from './eventDetails.ts';
import { fellowOf } from './eventFacts.ts';
import { activityByline, activityStatusColor, activityTitle } from './eventHeadline.ts';

const at = (hours: number, minutes: number) => new Date(2026, 2, 5, hours, minutes);
const daily = { routineTime: '14:00', frequencyType: 'every-day' };
const meds = [{ name: 'Ramipril', amount: 1, type: 'tablet', dose: '5 mg' }];

// prettier-ignore
test.each<[type: string, subtitle: string, metadata: unknown, row: string]>([
  ['medication_taken', '08:00', undefined, 'done | Took routine | 08:00'],
  ['medication_missed', '', { routineTypeCode: 'medication', meds, ...daily, scheduledTimeMs: +at(14, 0) },
    'missed | Missed Medication | Ramipril 1 tablet, 5 mg · 14:00 · Daily | Scheduled 14:00 · No response after 30 min'],
  ['routine_missed', '', { routineTypeCode: 'scheduled-routine', meds: 'odd', routineDetails: 'Sit down', scheduledTimeMs: +at(14, 30) },
    'missed | Missed Routine | Sit down | Scheduled 14:30 · No response'],
  ['routine_snoozed', '', { routineTypeCode: 'daily-habit', habitCategory: 'rest-sleep', snoozeDuration: '10m' },
    'snoozed | Snoozed Daily Habit Routine | Rest / sleep | Snoozed 10 min'],
  ['medication_snoozed', '', { routineTypeCode: 'scheduled-routine', meds, vitals: [{ type: 'weight' }], routineDetails: 'Hidden', snoozeDuration: '1h', snoozedUntilMs: +at(15, 30) },
    'snoozed | Snoozed Routine | Ramipril 1 tablet, 5 mg · Weight | Next reminder at 15:30 (snoozed 1 hr)'],
  ['checkin_confirmed', '', { routineTypeCode: 'safety-check-in', checkInMessage: 'Okay?', ...daily, checkInRetryMinMin: 30, checkInRetryMinMax: 90, checkInMaxRetries: 3 },
    'done | Confirmed Safety Check-in Routine | "Okay?" · 14:00 · retry 30 min–1 hr 30 min randomly · notify after 3 attempts'],
  ['routine_skipped', '', { routineTypeCode: 'doctor-appointment', appointmentDoctor: 'Dr. Okafor', appointmentDate: '2026-03-09', appointmentTime: '09:00', appointmentReminderTemplate: 'far-away' },
    'skipped | Skipped Doctor Appointment Routine | Dr. Okafor · 2026-03-09 at 09:00 · Far Away reminders'],
  ['vital_alert', 'systolic: 152, diastolic: 94', { vitalType: 'blood-pressure-pulse', isLow: false, breachThreshold: 130 },
    'missed | Blood Pressure Alert | Blood Pressure 152/94 — High | Systolic 152 mmHg · Diastolic 94 mmHg | Normal range: below 130'],
  ['vital_recorded', 'weight: 154', { vitalType: 'weight', unit: 'lbs' }, 'reading | Weight Reading | Weight 154 lbs'],
  ['vital_recorded', 'weight: 70', { vitalType: 'weight' }, 'reading | Weight Reading | Weight 70 kg'],
  ['vital_recorded', 'temperature: 98.6', { vitalType: 'body-temperature', unit: 'fahrenheit' }, 'reading | Temperature Reading | Temperature 98.6°F'],
  ['vital_recorded', 'Waist: 90 cm', { vitalType: 'other' }, 'reading | Vital Reading | Waist: 90 cm'],
  ['note_acknowledged', 'Call me', { userAction: 'later', direction: 'caregiver-to-senior' }, 'snoozed | Mum Postponed Your Note | Postponed: "Call me"'],
  ['note_alert_missed', 'Help', {}, `missed | You Missed Mum's Note | No response: "Help" | No response to reminder`]
])('%s with "%s"', (type, subtitle, metadata, row) => {
  const event = { type, subtitle, metadata, createdAt: at(14, 30) } as ActivityEvent;
  const texts = [activityTitle(event, 'Mum', ''), activityDescription(event), ...activityDetailLines(event, 'Mum')];
  expect([activityStatusColor(event), ...texts].join(' | ')).toBe(row);
});

test("an event stands in the senior's time, which has a name where it isn't the reader's", () => {
  vi.stubEnv('TZ', 'America/New_York');
  onTestFinished(() => void vi.unstubAllEnvs());
  const metadata: unknown = { scheduledTimeMs: Date.parse('2026-12-27T07:00Z') };
  const event = { type: 'routine_missed', seniorId: 'mum', createdAt: '2026-12-27T07:35Z', metadata } as ActivityEvent;
  expect(activityTime(event)).toMatch(/27 December 2026 at 02:35$/);
  seniorZones.set({ mum: { routines: 'Europe/Berlin', devices: '' } });
  expect(activityTime(event)).toMatch(/27 December 2026 at 08:35, Berlin time$/);
  expect(activityDetailLines(event, 'Mum')).toEqual(['Scheduled 08:00 · No response after 35 min']);
  const heldUp = { ...event, metadata: { answeredAtMs: Date.parse('2026-12-26T23:04Z') } };
  expect(activityTime(heldUp)).toMatch(/27 December 2026 at 00:04, Berlin time$/);
});

test.each([
  ['2026-12-27T22:50Z', '2026-12-27T23:05Z', /^Scheduled \w+,? 27 December 2026 at 23:50$/],
  ['2026-12-28T07:00Z', '2026-12-27T22:50Z', /^Scheduled \w+,? 28 December 2026 at 08:00$/],
  ['2026-12-28T04:50Z', '2026-12-28T05:05Z', /^$/] // Midnight only where her daughter reads it.
])('the dose of %s that was taken at %s names its day, where that is another one for her', (due, taken, line) => {
  vi.stubEnv('TZ', 'America/New_York');
  onTestFinished(() => void vi.unstubAllEnvs());
  seniorZones.set({ mum: { routines: 'Europe/Berlin', devices: '' } });
  const metadata: unknown = { scheduledTimeMs: Date.parse(due) };
  const event = { type: 'medication_taken', seniorId: 'mum', createdAt: taken, metadata } as ActivityEvent;
  expect(activityDetailLines(event, 'Mum').join()).toMatch(line);
});

test.each([
  ['system', '', 'System'],
  ['senior', 'margaret', 'By Mum'],
  ['caregiver', 'anna', 'By You'],
  ['caregiver', 'ben', 'By Ben']
])('names who acted: %s %s', (actorType, actorId, byline) => {
  const event = { actorType, actorId, actorName: 'Ben' } as ActivityEvent;
  expect(activityByline(event, 'Mum', fellowOf(event, 'anna'))).toBe(byline);
});

test.each([
  ['note_alert_sent', 'senior-to-caregiver', 'Mum Contacted You', 'Mum Contacted Ben'],
  ['note_alert_missed', 'senior-to-caregiver', "You Missed Mum's Note", "Ben Missed Mum's Note"],
  ['note_acknowledged', 'caregiver-to-senior', 'Mum Acknowledged Your Note', "Mum Acknowledged Ben's Note"]
])('%s is only put down to the caregiver whom it concerns', (type, direction, forBen, forAnna) => {
  const metadata: unknown = { direction, caregiverId: 'ben', caregiverName: 'Ben' };
  const event = { type, metadata } as ActivityEvent;
  const titles = ['ben', 'anna'].map((reader) => activityTitle(event, 'Mum', fellowOf(event, reader)));
  expect(titles).toEqual([forBen, forAnna]);
});

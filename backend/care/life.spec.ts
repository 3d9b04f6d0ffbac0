// @vitest-environment node
import { expect, it } from 'vitest';
import { nextStep, rhythmOf } from './life.ts';
import { newOccurrence, type Occurrence } from './records.ts';

const at = (minute: number) => new Date(Date.UTC(2026, 1, 2, 8, minute));

/** Due at 08:00. */
const anOccurrence = (own: Partial<Occurrence>) =>
  newOccurrence(at(-600), { seniorProfileId: 'rose', routineId: 'pills', scheduledTime: at(0), ...own });
const rung = { status: 'active', care: { startedAt: at(0), isTold: false, nextStepAt: at(3) } } as const;
const missed = { alarm: 'ends', changes: { status: 'timeout' }, outcome: 'missed' };
const snoozed = { ...rung, status: 'snoozed', snoozedUntil: at(20) } as const;

// What a backend does that was away, or a machine that slept.
it.each<[name: string, own: Partial<Occurrence>, minute: number, expected: object]>([
  ['rings a little late', {}, 10, { alarm: 'set', alarmAt: at(10), changes: { status: 'active' } }],
  ['does not ring hours late, but tells the caregivers', {}, 33, { ...missed, isLate: true }],
  ['goes on in the middle', rung, 9, { alarm: 'goes on', changes: { autoDisplayCount: 2 }, isMissed: false }],
  ['still tells the caregivers', rung, 31, { alarm: 'goes on', isMissed: true }],
  ['tells them hours later that it had rung', rung, 300, { ...missed, isLate: true }],
  ['does not tell them twice', { ...rung, care: { ...rung.care, isTold: true } }, 300, { ...missed, isLate: false }],
  ['rings a snoozed one a little late', snoozed, 30, { alarm: 'set', changes: { status: 'active' } }],
  ['tells them of one that was snoozed long ago', snoozed, 300, { ...missed, isLate: true }],
  ['finishes what was answered', { ...rung, userAction: 'taken' }, 300, { alarm: 'ends', outcome: 'taken' }],
  [
    'counts a snooze that waited on its device from the press',
    { ...rung, status: 'snoozed', snoozeDelay: 9 * 60_000 },
    10,
    { changes: { snoozedUntil: at(21) } }
  ],
  [
    'rings at once when that one is over',
    { ...rung, status: 'snoozed', snoozeDelay: 24 * 60_000 },
    25,
    { wakeAt: +at(25) }
  ],
  [
    'reminds of what was put off before its time only after it',
    { status: 'snoozed' },
    -120,
    { alarm: 'rests', changes: { snoozedUntil: at(20) } }
  ]
])('%s', (_, own, minute, expected) => {
  const occurrence = anOccurrence(own);
  expect(nextStep(occurrence, rhythmOf('id', occurrence, {}), at(minute))).toMatchObject(expected);
});

it.each([
  ['5m', 300, 300],
  ['0s', 10, 10],
  ['soon', 1200, 1800]
])('a snooze and the word to the caregivers that are set to %s come after %i and %i s', (setting, snooze, word) => {
  const rhythm = rhythmOf('id', {}, {}, { snoozeDuration: setting, missedDoseNotifications: setting });
  expect(rhythm).toMatchObject({ snoozeFor: snooze * 1000, tellAfter: word * 1000 });
});

it('rings a little late also when the caregivers are to hear of a missed dose at once', () => {
  const rhythm = rhythmOf('id', {}, {}, { missedDoseNotifications: '0s' });
  expect(nextStep(anOccurrence({}), rhythm, at(10))).toMatchObject({ alarm: 'set', changes: { status: 'active' } });
});

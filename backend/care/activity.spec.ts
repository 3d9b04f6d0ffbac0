import { expect, it } from 'vitest';
import { routineEvent } from './activity.ts';
import { newOccurrence, type Occurrence } from './records.ts';

const [earlier, now] = [new Date('2026-07-04T08:01Z'), new Date('2026-07-04T08:30Z')];
const onAlarm = (respondedAt: Date) => ({
  deviceDetails: { tv: { setSystemAlarm: earlier, response: 'acknowledged', respondedAt } }
});

const due = newOccurrence(earlier, { seniorProfileId: 'rose', routineId: 'pills', scheduledTime: earlier });

it.each<[name: string, fields: object, actorType: string]>([
  ['the senior, in the plan', { seniorAnsweredAt: now }, 'senior'],
  ['an alarm of the senior', onAlarm(now), 'senior'],
  ["a caregiver, after the senior's snooze", { seniorAnsweredAt: earlier }, 'system'],
  ['a correction of the history', { ...onAlarm(earlier), userLastActionAt: earlier }, 'system']
])('puts a dose down to whoever answered: %s', (_, fields, actorType) => {
  const occurrence = { ...due, updatedAt: now, ...fields } as Occurrence;
  expect(routineEvent(occurrence, {}, 'taken', { senior: undefined, now })).toMatchObject({ actorType });
});

it.each([
  ['an answer that was held up', now, earlier.getTime() + 60_000],
  ['a correction by hand after one', earlier, undefined]
])('tells when it was given: %s', (_, userLastActionAt, answeredAtMs) => {
  const occurrence = { ...due, updatedAt: now, userLastActionAt, answerAge: 28 * 60_000 };
  const { metadata } = routineEvent(occurrence, {}, 'taken', { senior: undefined, now });
  expect(metadata.answeredAtMs).toBe(answeredAtMs);
});

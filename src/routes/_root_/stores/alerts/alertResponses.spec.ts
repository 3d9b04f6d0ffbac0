import { expect, test, vi } from 'vitest';
import { judgeAnswer, type AlertAnswer } from './alertResponses.ts';
import type { RoutineSchedule } from '../records/types.ts';

const at = (minute: number) => new Date(2026, 1, 2, 8, minute);
vi.setSystemTime(at(40));

const anAnswer = (own: Partial<AlertAnswer> = {}): AlertAnswer => ({
  userAction: 'taken',
  status: null,
  deviceId: 'tablet',
  respondedAt: at(40).getTime(),
  ...own
});
const snooze = anAnswer({ status: 'snoozed', givenOn: 'card' });
const fromAddress = anAnswer({ isFromAddress: true });
const timedOut = { status: 'timeout', resolvedAt: at(33) } as const;
const correction = {
  status: 'executed',
  userAction: 'taken',
  userLastActionAt: 'now',
  resolvedAt: 'now',
  response: 'acknowledged'
};
const early = { respondedAt: at(1).getTime() };

function judge(schedule: Partial<RoutineSchedule>, answer: AlertAnswer) {
  const verdict = judgeAnswer({ status: 'active', userAction: 'none', ...schedule } as RoutineSchedule, answer, 'now');
  return typeof verdict === 'string' ? verdict : { ...verdict.changes, response: verdict.device.response };
}

test.each<[string, Partial<RoutineSchedule>, AlertAnswer, unknown]>([
  [
    'the first answer counts',
    {},
    anAnswer(),
    { userAction: 'taken', userLastActionAt: 'now', response: 'acknowledged' }
  ],
  ['a second one does not', { userAction: 'skipped' }, anAnswer(), 'late'],
  ['nor does one to a finished occurrence', { status: 'cancelled' }, anAnswer(), 'late'],
  [
    'a time-out is corrected by one that tells its age',
    timedOut,
    anAnswer(early),
    { ...correction, answerAge: 39 * 60_000 }
  ],
  [
    'which for the native alarm screen is the most that it can be',
    timedOut,
    anAnswer({ notBefore: at(0).getTime() }),
    { ...correction, answerAge: 40 * 60_000 }
  ],
  [
    'and is not held against anybody whose clock was set back',
    timedOut,
    anAnswer({ respondedAt: at(100).getTime() }),
    { ...correction, answerAge: 7 * 24 * 60 * 60_000 }
  ],
  [
    'an address answers what rings',
    {},
    fromAddress,
    { userAction: 'taken', userLastActionAt: 'now', response: 'acknowledged' }
  ],
  ['but not what is still to come', { status: 'upcoming' }, fromAddress, 'early'],
  ['nor what was put off before its time', { status: 'snoozed', scheduledTime: at(50) }, fromAddress, 'early'],
  ['a snooze corrects none', timedOut, { ...snooze, ...early }, 'late'],
  ['an answer that arrives twice counts once', { answerId: `tablet ${snooze.respondedAt}` }, snooze, 'repeated'],
  [
    'the plan postpones without a limit, and speaks for no device',
    { snoozeCount: 10 },
    { ...snooze, givenOn: 'plan' },
    { status: 'snoozed', snoozeCount: 11, snoozeDelay: 0 }
  ],
  ['a finished one is not snoozed either', { status: 'executed', userAction: 'taken' }, snooze, 'late'],
  [
    '"remind me later" may follow an answer',
    { userAction: 'taken', snoozeCount: 9 },
    snooze,
    { status: 'snoozed', snoozeCount: 10, snoozeDelay: 0, response: 'dismissed' }
  ],
  ['but not an eleventh time', { snoozeCount: 10 }, snooze, 'limit'],
  [
    'a snooze from a notification is not counted, and tells how long it waited',
    { snoozeCount: 10 },
    anAnswer({ status: 'snoozed', ...early }),
    { status: 'snoozed', snoozeDelay: 39 * 60_000, response: 'dismissed' }
  ],
  [
    'nobody answered on a phone',
    {},
    anAnswer({ userAction: 'lost', status: 'timeout' }),
    { status: 'timeout', resolvedAt: 'now', response: 'acknowledged' }
  ],
  ["but on a caregiver's phone", { seniorProfileId: 'margaret' }, anAnswer({ status: 'timeout' }), 'late'],
  [
    'the sender of a note hears what became of it',
    { alertType: 'note' },
    anAnswer({ userAction: 'later' }),
    { userAction: 'later', userLastActionAt: 'now', response: 'postponed' }
  ],
  ['a page without a device id', {}, anAnswer({ deviceId: '' }), { userAction: 'taken', userLastActionAt: 'now' }]
])('%s', (_, schedule, answer, outcome) => {
  expect(judge(schedule, answer)).toEqual(outcome);
});

import { expect, test } from 'vitest';
import { judgeAnswer, type AlertAnswer } from './alertResponses.ts';
import type { RoutineSchedule } from '../records/types.ts';

const anAnswer = (own: Partial<AlertAnswer> = {}): AlertAnswer => ({
  userAction: 'taken',
  status: null,
  deviceId: 'tablet',
  ...own
});
const snooze = anAnswer({ status: 'snoozed', isCounted: true });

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
  ['nor does one to a finished occurrence', { status: 'timeout' }, anAnswer(), 'late'],
  ['a finished one is not snoozed either', { status: 'executed', userAction: 'taken' }, snooze, 'late'],
  [
    '"remind me later" may follow an answer',
    { userAction: 'taken', snoozeCount: 9 },
    snooze,
    { status: 'snoozed', snoozeCount: 10, response: 'dismissed' }
  ],
  ['but not an eleventh time', { snoozeCount: 10 }, snooze, 'limit'],
  [
    'an answer that waited for the network is no further snooze',
    { snoozeCount: 10 },
    anAnswer({ status: 'snoozed' }),
    { status: 'snoozed', response: 'dismissed' }
  ],
  [
    'nobody answered on a phone',
    {},
    anAnswer({ userAction: 'lost', status: 'timeout' }),
    { status: 'timeout', resolvedAt: 'now', response: 'acknowledged' }
  ],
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

import { get } from 'svelte/store';
import { timeUnits } from '#lib/multi/utils/constants.ts';
import { user } from '../records/declarations.ts';
import { loadAuth } from '../services/backend.ts';
import { transact } from '../services/writes.ts';
import { toMillis } from '../records/times.ts';
import type {
  Named,
  OfflineResponse,
  RoutineSchedule,
  ScheduleDeviceDetail,
  ScheduleStatus
} from '../records/types.ts';

/*
 * The rule for every answer to an occurrence, wherever it is given and however late or often it is sent: the first one
 * counts, once, and a finished occurrence never changes. There are two exceptions. "Remind me later" may follow an
 * answer; the backend then sees both. And what was taken or skipped before the time-out corrects the time-out: a
 * caregiver who reads "missed" may give the pill again.
 */

const source = '[_root_/stores/alertResponses]';

export const finishedStatuses: ScheduleStatus[] = ['executed', 'timeout', 'failed', 'cancelled'];
export const maxSnoozes = 10;
/** An answer is to get through also on a line that is too slow for a form. */
const secondsPerTry = 60;

export type AlertAnswer = Omit<OfflineResponse, 'routineId' | 'scheduleId'>;

/** What became of an answer. `schedule` is the occurrence as the answer found it. */
export type AnswerOutcome =
  | { result: 'written' | 'late' | 'limit' | 'early'; schedule: RoutineSchedule }
  | { result: 'missing' | 'refused' | 'unclear'; schedule?: undefined };

/** Whether somebody has answered or it is over: nothing may ring for it any more. */
export const isAnswered = ({ status, userAction = 'none' }: RoutineSchedule): boolean =>
  finishedStatuses.includes(status) || userAction !== 'none';

/** Its state is the backend's word, this device's clock may be wrong. Only one that was put off can also lie ahead. */
export const hasBegun = ({ status, scheduledTime }: RoutineSchedule, now = Date.now()): boolean =>
  status === 'snoozed' ? toMillis(scheduledTime) <= now : status !== 'upcoming';

/** What a note's sender hears. */
const noteResponses: Partial<Record<string, string>> = { skipped: 'declined', later: 'postponed' };

const idOf = ({ deviceId, respondedAt }: AlertAnswer) => `${deviceId} ${respondedAt}`;

/** Whether an answer really corrects a time-out depends on when it was given, and that only the server can tell. */
const mayCorrectTimeout = ({ status }: RoutineSchedule, answer: AlertAnswer): boolean =>
  status === 'timeout' && !answer.status && (answer.userAction === 'taken' || answer.userAction === 'skipped');

/**
 * How long ago an answer was given, at most: the native alarm screen tells no time, but takes no answer after its own
 * time-out. It is a span and not a time, as the device's clock may be wrong.
 */
function ageOf({ respondedAt, notBefore = respondedAt }: AlertAnswer): number {
  const age = Date.now() - notBefore;
  // The clock was set back meanwhile, and nothing shows that the answer came too late.
  return age < 0 ? timeUnits.WEEK : age;
}

/** The fields that an answer changes, or why it changes none. */
export function judgeAnswer(
  schedule: RoutineSchedule,
  answer: AlertAnswer,
  now: unknown
): { changes: Named<RoutineSchedule>; device: Named<ScheduleDeviceDetail> } | 'repeated' | 'late' | 'limit' | 'early' {
  const { userAction, status, deviceId, givenOn, respondedAt } = answer;
  if (schedule.answerId === idOf(answer)) return 'repeated';
  // That nobody was at a caregiver's phone says nothing about the senior.
  if (status === 'timeout' && schedule.seniorProfileId !== get(user)?.uid) return 'late';
  const isSnooze = status === 'snoozed';
  const isCorrection = mayCorrectTimeout(schedule, answer);
  const isLate = isSnooze ? finishedStatuses.includes(schedule.status) : isAnswered(schedule);
  if (isLate && !isCorrection) return 'late';
  if (answer.isFromAddress && !hasBegun(schedule)) return 'early';
  const { snoozeCount = 0 } = schedule;
  // Whoever has the whole day in view may postpone as often as it takes.
  if (isSnooze && givenOn === 'card' && snoozeCount >= maxSnoozes) return 'limit';

  const answers: Record<string, Named<RoutineSchedule>> = {
    snoozed: { status, snoozeDelay: Date.now() - respondedAt, ...(givenOn && { snoozeCount: snoozeCount + 1 }) },
    timeout: { status, resolvedAt: now },
    // What rings is finished by the backend.
    given: {
      userAction,
      userLastActionAt: now,
      ...((isCorrection || givenOn === 'plan') && { status: 'executed', resolvedAt: now }),
      ...(isCorrection && { answerAge: ageOf(answer) })
    }
  };
  const noteResponse = schedule.alertType === 'note' ? noteResponses[userAction] : undefined;
  const response = noteResponse ?? (isSnooze ? 'dismissed' : 'acknowledged');
  return {
    changes: answers[status ?? 'given'],
    device: deviceId && givenOn !== 'plan' ? { response, respondedAt: now } : {}
  };
}

/**
 * Writes an answer under the rule above; fails when the database can't be reached. A try that comes
 * back to life after another one has ended the matter learns that from `isWanted`.
 */
export async function writeAnswer(
  scheduleId: string,
  answer: AlertAnswer,
  isWanted: () => boolean
): Promise<AnswerOutcome> {
  const identity = await loadAuth();
  if (!identity) return { result: 'missing' };
  await identity.auth.authStateReady();
  // Without a person it would be refused, and a refusal is final.
  const uid = identity.auth.currentUser?.uid;
  if (!uid) throw new Error('Nobody is signed in.');
  /** What the answer would correct. */
  let timedOut: RoutineSchedule | undefined;
  const writing = transact(async (transaction, { db, doc, FieldPath, serverTimestamp }): Promise<AnswerOutcome> => {
    const reference = doc(db, 'routineSchedules', scheduleId);
    const stored = (await transaction.get(reference)).data();
    if (!stored || stored.isDeleted) return { result: 'missing' };
    const schedule = { ...stored, id: scheduleId } as RoutineSchedule;
    const now = serverTimestamp();
    const verdict = judgeAnswer(schedule, answer, now);
    if (verdict === 'repeated') return { result: 'written', schedule };
    if (verdict === 'limit' || verdict === 'early') return { result: verdict, schedule };
    if (verdict === 'late') {
      const { status, userAction } = schedule;
      const reason = finishedStatuses.includes(status)
        ? `status already terminal (${status})`
        : `another device already responded (userAction=${userAction})`;
      console.log(source, `Transaction rejected — ${reason} schedule=${scheduleId}`);
      return { result: 'late', schedule };
    }
    if (!isWanted()) throw Object.assign(new Error('The answer no longer waits.'), { code: 'cancelled' });
    // As a path, because a device's id may hold a dot.
    const pathOf = (field: string) => new FieldPath('deviceDetails', answer.deviceId, field);
    const device = Object.entries(verdict.device).flatMap(([field, value]) => [pathOf(field), value]);
    const marks = { answerId: idOf(answer), ...(uid === schedule.seniorProfileId && { seniorAnsweredAt: now }) };
    const changes = Object.entries({ ...verdict.changes, ...marks }).flat();
    timedOut = schedule.status === 'timeout' ? schedule : undefined;
    transaction.update(reference, 'updatedAt', now, ...changes, ...device);
    // A snooze that follows an answer is written, but nothing will ring again.
    return { result: answer.status === 'snoozed' && isAnswered(schedule) ? 'late' : 'written', schedule };
  }, secondsPerTry);
  return writing.catch((error): AnswerOutcome => {
    if (!timedOut || (error as { code?: string }).code !== 'permission-denied') throw error;
    console.log(source, `Transaction rejected — given after the time-out schedule=${scheduleId}`);
    return { result: 'late', schedule: timedOut };
  });
}

// Alarms of a TV, which answers without a signed-in person, and test alarms.
import { openStatuses } from '#stores/records/outcomes.ts';
import type { UserAction } from '#stores/records/types.ts';
import type { Context } from '../context.ts';
import type { User } from '../auth/user.ts';
import type { Fields } from '../firestore/documents.ts';
import { FunctionError } from '../functions.ts';
import { HttpError, textOf } from '../http.ts';
import { type Book, pathOf } from './book.ts';
import { managesSenior } from './notes.ts';
import type { Settle } from './occurrences.ts';
import { endOf, type Occurrence } from './records.ts';

const minute = 60_000;
/** How far a TV's clock may be ahead of ours. */
const earliest = 2 * minute;

const occurrenceInAlarm = /^(?:snooze|redisplay|device-alert|fallback|standalone|note-fcm)::([^:]+)/;

const answers: UserAction[] = ['taken', 'skipped', 'later'];

export function createAnswers(context: Context, book: Book, settle: Settle) {
  const { documents, clock, functions } = context;

  /** The occurrence that a TV speaks of: the one it names, else the newest that is due. */
  function findFor({ deviceId, scheduleId, routineId, alarmId }: Record<string, unknown>) {
    const device = typeof deviceId === 'string' && !deviceId.includes('/') && documents.get(`devices/${deviceId}`);
    if (!device) throw new HttpError(404, 'This device is not known.');
    if (device.deviceType !== 'tv') throw new HttpError(403, 'Only a TV answers without a sign-in.');
    const isLinked = ({ seniorProfileId }: Occurrence) =>
      Array.isArray(device.linkedSeniorProfileIds) && device.linkedSeniorProfileIds.includes(seniorProfileId);
    function findNamed(id: string) {
      const data = id && !id.includes('/') ? documents.get<Occurrence>(pathOf(id)) : undefined;
      return data && isLinked(data) ? { id, data } : undefined;
    }
    const named = scheduleId || occurrenceInAlarm.exec(textOf(alarmId))?.[1];
    if (named) return findNamed(textOf(named));
    // Without a prefix, the alarm's id may be that of its occurrence, or one of the plugin's own.
    const ofAlarm = findNamed(textOf(alarmId));
    if (ofAlarm) return ofAlarm;
    const latest = clock.now().getTime() + earliest;
    return book
      .find('routineId', textOf(routineId))
      .filter(({ data }) => isLinked(data) && data.scheduledTime.getTime() <= latest)
      .sort((a, b) => b.data.scheduledTime.getTime() - a.data.scheduledTime.getTime())[0];
  }

  function changesFor(userAction: unknown, occurrence: Occurrence, now: Date): Fields | undefined {
    if (!openStatuses.includes(occurrence.status)) {
      // An alarm takes no answer after its time-out, so this one was given before and held up on the way.
      const isCorrection = endOf(occurrence) === 'missed' && (userAction === 'taken' || userAction === 'skipped');
      return isCorrection ? { status: 'executed', userAction, userLastActionAt: now, resolvedAt: now } : undefined;
    }
    if (userAction === 'snoozed') return { status: 'snoozed', snoozeCount: occurrence.snoozeCount + 1 };
    if (occurrence.userAction !== 'none') return undefined; // The first answer counts.
    // What has not rung yet would end without anybody hearing of it.
    if (userAction === 'timeout' && occurrence.care?.startedAt === null) return undefined;
    if (userAction === 'timeout') return { status: 'timeout', resolvedAt: now };
    if (!answers.includes(userAction as UserAction)) throw new HttpError(400, 'This is not an answer.');
    return { userAction, userLastActionAt: now };
  }

  functions.register('testTriggerSchedule', ({ routineId }, user: User) => {
    const id = typeof routineId === 'string' && !routineId.includes('/') ? routineId : '';
    const routine = id ? documents.get<{ seniorProfileId: string }>(`routines/${id}`) : undefined;
    if (!routine) throw new FunctionError('NOT_FOUND', 'There is no such routine.');
    const { seniorProfileId } = routine;
    if (!managesSenior(context, user, seniorProfileId)) {
      throw new FunctionError('PERMISSION_DENIED', 'Only the senior and who manages the routines may test them.');
    }
    const now = clock.now();
    const scheduledTime = new Date(now.getTime() + minute);
    const scheduleId = documents.newId();
    const test = { seniorProfileId, routineId: id, scheduledTime, isTestMode: true };
    documents.commit(book.create(test, now, scheduleId));
    return { fireAt: scheduledTime.toISOString(), scheduleId };
  });

  return {
    /** An answer that is repeated, or second, succeeds and changes nothing, so that the TV forgets it. */
    'POST /tvRespondToSchedule'(body: Record<string, unknown>): void {
      const found = findFor(body);
      if (!found || found.data.isDeleted) return;
      const now = clock.now();
      const changes = changesFor(body.userAction, found.data, now);
      if (!changes) return;
      const device = String(body.deviceId);
      const response = body.userAction === 'snoozed' ? 'dismissed' : 'acknowledged';
      const details = found.data.deviceDetails;
      const deviceDetails = { ...details, [device]: { ...details[device], response, respondedAt: now } };
      documents.commit([{ update: pathOf(found.id), data: { ...changes, deviceDetails, updatedAt: now } }]);
    },

    /** The TV's own alarm has begun, perhaps a moment before ours. */
    'POST /tvMarkScheduleActive'(body: Record<string, unknown>): void {
      const found = findFor(body);
      if (found?.data.status !== 'upcoming' || found.data.isDeleted) return;
      const { scheduledTime } = found.data;
      if (scheduledTime.getTime() - clock.now().getTime() <= earliest) settle(found.id, scheduledTime);
    }
  };
}

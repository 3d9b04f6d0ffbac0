import { get } from 'svelte/store';
import { timeUnits } from '#lib/multi/utils/constants.ts';
import { writeAnswer } from './alertResponses.ts';
import { loadFirestore } from '../services/backend.ts';
import { activeSeniorProfileId, offlineResponseQueue, profile } from '../records/declarations.ts';
import { fetchList } from '../services/listen.ts';
import { onReconnect } from '../services/network.ts';
import type { OfflineResponse, RoutineSchedule } from '../records/types.ts';

/*
 * Answers to alerts that could not be written when they were given. They wait on the device and are written later under
 * the rule that holds for every answer.
 */

const source = '[_root_/stores/offlineResponseQueue]';

/** Later the occurrence is long finished, and the answer could only do harm. */
const maxAge = timeUnits.WEEK;
/** How much the device's clock may be behind the backend's. */
const clockTolerance = timeUnits.MINUTE;
/** A tablet on the kitchen table stays visible and online for days, so time is a trigger, too. */
const retryInterval = 5 * timeUnits.MINUTE;

/** Whether an answer is one that waits already: a double press, or the same alert answered on two screens. */
export function isSameAnswer(waiting: OfflineResponse, answer: OfflineResponse): boolean {
  if (Math.abs(waiting.respondedAt - answer.respondedAt) >= timeUnits.MINUTE) return false;
  // "Remind me later", and then taken after all.
  if (waiting.status === 'snoozed' && answer.status !== 'snoozed') return false;
  if (waiting.scheduleId && answer.scheduleId) return waiting.scheduleId === answer.scheduleId;
  return answer.routineId !== '' && waiting.routineId === answer.routineId;
}

export function queueOfflineResponse(response: OfflineResponse): void {
  offlineResponseQueue.update((queue) =>
    queue.some((waiting) => isSameAnswer(waiting, response)) ? queue : [...queue, response]
  );
  console.log(source, `Queued offline response for routine ${response.routineId}.`);
}

/**
 * The occurrence that an answer was meant for when the alert didn't know it: the newest one that was due by then.
 * Tomorrow's dose is never taken today.
 */
export async function findScheduleForQueuedResponse(
  routineId: string,
  seniorId: string,
  respondedAt: number
): Promise<string | null> {
  const { records } = await fetchList<RoutineSchedule>({
    query: ({ db, collection, query, where, orderBy, limit }) =>
      query(
        collection(db, 'routineSchedules'),
        where('seniorProfileId', '==', seniorId),
        where('routineId', '==', routineId),
        where('scheduledTime', '<=', new Date(respondedAt + clockTolerance)),
        orderBy('scheduledTime', 'desc'),
        limit(20)
      )
  });
  return records[0]?.id ?? null;
}

/** Writes an answer, unless the occurrence is finished or another device was faster. */
export async function applyQueuedResponse(scheduleId: string, response: OfflineResponse): Promise<void> {
  const { result } = await writeAnswer(scheduleId, response);
  if (result === 'missing') throw new Error('SCHEDULE_NOT_FOUND');
}

/** Whether an answer has reached its occurrence or has none any more; in both cases it leaves the queue. */
async function sendResponse(response: OfflineResponse): Promise<boolean> {
  const { routineId, respondedAt } = response;
  if (Date.now() - respondedAt > maxAge) {
    console.warn(source, `Dropped a response for routine ${routineId}: it is more than a week old.`);
    return true;
  }
  try {
    const seniorId = get(activeSeniorProfileId) ?? get(profile)?.id ?? '';
    const scheduleId = response.scheduleId || (await findScheduleForQueuedResponse(routineId, seniorId, respondedAt));
    if (!scheduleId) {
      console.warn(source, `No schedule found for routine ${routineId} — keeping in queue.`);
      return false;
    }
    await applyQueuedResponse(scheduleId, response);
    console.log(source, `Synced response for schedule ${scheduleId}.`);
    return true;
  } catch (error) {
    console.warn(source, `Failed to sync response for routine ${routineId}:`, error);
    return error instanceof Error && error.message === 'SCHEDULE_NOT_FOUND';
  }
}

const keyOf = (response: OfflineResponse) => JSON.stringify(response);

async function sendAll(): Promise<void> {
  const waiting = get(offlineResponseQueue);
  // A transaction without a network would only give up after many seconds.
  if (!waiting.length || !navigator.onLine || !(await loadFirestore())) return;
  console.log(source, `Syncing ${waiting.length} pending response(s)...`);
  const sent = new Set<string>();
  for (const response of waiting) if (await sendResponse(response)) sent.add(keyOf(response));
  if (!sent.size) return;
  // Answers given meanwhile stay.
  offlineResponseQueue.update((queue) => queue.filter((response) => !sent.has(keyOf(response))));
  console.log(source, `Removed ${sent.size} synced response(s) from queue.`);
}

let running: Promise<void> | undefined;

/** Writes what waits. One run at a time; settles when it is over and never fails. */
export function syncOfflineResponseQueue(): Promise<void> {
  running ??= sendAll()
    .catch((error) => console.warn(source, 'Sync failed, the queue stays:', error))
    .finally(() => (running = undefined));
  return running;
}

let isStarted = false;

/** From now on, answers are written as soon as there is a chance to. */
export function startOfflineQueueSync(): () => void {
  if (isStarted) return () => {};
  isStarted = true;
  const sync = () => void syncOfflineResponseQueue();
  const stopWaiting = onReconnect(sync);
  const timer = setInterval(sync, retryInterval);
  sync();
  return () => {
    stopWaiting();
    clearInterval(timer);
    isStarted = false;
  };
}

import { get } from 'svelte/store';
import { PUBLIC_TV_RESPOND_URL } from '$app/env/public';
import { ToviraAlerts, type NativeQueuedResponse } from '#lib/app-template/plugins/toviraAlerts.ts';
import { isTvDevice } from '#lib/app-template/stores/model.ts';
import { persistedSyncStore } from '#lib/multi/reimplement/persistedStore.ts';
import { addressOf } from '#lib/multi/utils/build.ts';
import { timeUnits } from '#lib/multi/utils/constants.ts';
import { formTimeout } from '#lib/multi/utils/http.ts';
import { alarmDeviceId, user } from '../records/declarations.ts';
import type { OfflineResponse } from '../records/types.ts';
import { queueOfflineResponse, syncOfflineResponseQueue } from './offlineResponseQueue.ts';

/*
 * Answers that were given on the native alarm screen and that the plugin could not write. It hands out and clears its
 * queue only as a whole, so all of them are kept here before it is cleared, and sent afterwards.
 */

const source = '[_root_/stores/alerts/nativeAnswers]';

/** When the plugin's queue was last empty. Its answers tell no time, but they were given since. */
const emptiedAt = persistedSyncStore<number>('stores.nativeAnswers.emptiedAt', 0);
/** A TV has no member who could write them; its answers wait here for their endpoint. */
const tvAnswers = persistedSyncStore<NativeQueuedResponse[]>('stores.nativeAnswers.tvAnswers', []);

const alarmPrefixes = ['snooze', 'redisplay', 'device-alert', 'fallback', 'standalone', 'note-fcm'];

/** An alarm's id is that of its occurrence, alone or behind a prefix: "snooze::abc". */
export function scheduleIdOfAlarm(alarmId: string): string {
  const [first = '', second = ''] = alarmId.split('::');
  return alarmPrefixes.includes(first) ? second : first;
}

const meanings = new Map<string, Pick<OfflineResponse, 'userAction' | 'status'>>([
  ['taken', { userAction: 'taken', status: null }],
  ['skipped', { userAction: 'skipped', status: null }],
  ['later', { userAction: 'later', status: null }],
  ['snoozed', { userAction: 'taken', status: 'snoozed' }],
  ['timeout', { userAction: 'taken', status: 'timeout' }]
]);

function keepAsOfflineResponses(queue: NativeQueuedResponse[]): void {
  const given = { deviceId: get(alarmDeviceId), notBefore: get(emptiedAt) };
  queue.forEach(({ routineId, userAction, alarmId, ...answer }, index) => {
    const meaning = meanings.get(userAction);
    if (!meaning) return console.warn(source, `Passed over an answer of an unknown kind: ${userAction}`);
    // The time is what tells one answer of a device from the next.
    const respondedAt = Date.now() - queue.length + index;
    // Without a prefix it may be an id of the plugin's own.
    const scheduleId = answer.scheduleId || (alarmId?.includes('::') && scheduleIdOfAlarm(alarmId)) || null;
    queueOfflineResponse({ ...given, ...meaning, routineId, scheduleId, respondedAt });
  });
}

/** In their order, as far as the line lets them through. One that the endpoint refuses would never count. */
async function postTvAnswers(): Promise<void> {
  for (const { scheduleId = null, routineId, userAction, alarmId = null } of get(tvAnswers)) {
    const { status } = await fetch(addressOf(PUBLIC_TV_RESPOND_URL), {
      method: 'POST',
      headers: { 'Content-Type': 'application/json' },
      body: JSON.stringify({ deviceId: get(alarmDeviceId), scheduleId, routineId, userAction, alarmId }),
      signal: AbortSignal.timeout(formTimeout)
    });
    if (status >= 500) throw new Error(`The endpoint answered ${status}.`);
    console.log(source, `The answer for routine ${routineId} was posted: ${status}`);
    tvAnswers.update((waiting) => waiting.slice(1));
  }
}

let isFlushing = false;
/** A TV is never out of sight, and its line can return unnoticed. */
const tvRetryTime = 5 * timeUnits.SECOND;
let retryTimer: ReturnType<typeof setTimeout> | undefined;

/** Never fails. */
export async function flushNativeResponseQueue(): Promise<void> {
  const isTv = get(isTvDevice);
  if (isFlushing || (!isTv && !get(user))) return;
  isFlushing = true;
  try {
    const askedAt = Date.now();
    const { queue = [] } = await ToviraAlerts.getFirestoreQueue();
    if (isTv) tvAnswers.update((waiting) => [...waiting, ...queue]);
    else keepAsOfflineResponses(queue);
    if (queue.length) await ToviraAlerts.clearFirestoreQueue();
    emptiedAt.set(askedAt);
    if (isTv) await postTvAnswers();
    else void syncOfflineResponseQueue();
  } catch (error) {
    console.warn(source, 'Answers of the alarm screen stay kept for the next try:', error);
    clearTimeout(retryTimer);
    if (get(tvAnswers).length) retryTimer = setTimeout(() => void flushNativeResponseQueue(), tvRetryTime);
  } finally {
    isFlushing = false;
  }
}

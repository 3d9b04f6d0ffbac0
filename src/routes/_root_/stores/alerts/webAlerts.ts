import { get } from 'svelte/store';
import { timeUnits } from '#lib/multi/utils/constants.ts';
import { alertSubjects, enqueueAlert, isLinkedProfile } from './alertQueue.ts';
import { finishedStatuses, isAnswered } from './alertResponses.ts';
import { fetchList, fetchRecord, listenToList } from '../services/listen.ts';
import { forgetAtSignOut } from '../records/session.ts';
import { toMillis } from '../records/times.ts';
import type { AlertScheduleDevice, RoutineSchedule } from '../records/types.ts';
import { updateRecord } from '../services/writes.ts';

/*
 * In a browser no native plugin rings. The backend keeps a record for every alarm and device instead, and this module
 * puts those of this device that ring on the alert queue: by a poll every five minutes, and by a live listener. While
 * pushes arrive, the listener runs only when something is pending; without them, it is all there is, and never rests.
 * A listener comes back late from an outage, so a poll also follows the network's return and every alarm that it fails
 * to report, and is repeated until it gets through. Without pushes, polls stand in for a listener while it is away.
 */

const source = '[_root_/stores/webAlerts]';
const pollPeriod = 5 * timeUnits.MINUTE;
const idleTime = timeUnits.MINUTE;
const retryTime = 3 * timeUnits.SECOND;

/** The device whose alarms ring in this page; null before the start and after a sign-out. */
let alertListenerDeviceId: string | null = null;
let hasPush = false;
let stopListener: (() => void) | undefined;
let pendingCount = 0;
let idleTimer: ReturnType<typeof setTimeout> | undefined;
let overdueTimer: ReturnType<typeof setTimeout> | undefined;
let retryTimer: ReturnType<typeof setTimeout> | undefined;
let standInTimer: ReturnType<typeof setInterval> | undefined;
let stopAll = () => {};
/** By alert record: the version that was last queued. */
const queuedVersions = new Map<string, number>();

/** From now on alarms of this device reach the page. Starting twice changes nothing. */
export function startWebAlerts(deviceId: string): void {
  if (alertListenerDeviceId) return;
  alertListenerDeviceId = deviceId;
  const poll = () => void pollRingingAlerts();
  const polling = setInterval(poll, pollPeriod);
  window.addEventListener('online', poll);
  const stopFollowing = alertSubjects.subscribe(() => {
    stopListening();
    activateAlertListener();
    poll();
  });
  stopAll = () => {
    clearInterval(polling);
    clearTimeout(retryTimer);
    window.removeEventListener('online', poll);
    stopFollowing();
  };
}

/** Nothing of the person who leaves may ring any more. */
export function stopWebAlertListeners(): void {
  stopAll();
  stopListening();
  alertListenerDeviceId = null;
  hasPush = false;
  queuedVersions.clear();
}
forgetAtSignOut(stopWebAlertListeners);

/** Tells whether pushes reach this page, so that the listener need not wait for alarms. */
export function setPushAvailable(isAvailable: boolean): void {
  hasPush = isAvailable;
  if (!hasPush) activateAlertListener();
  else if (!pendingCount) scheduleAlertListenerStop();
}

function stopListening(): void {
  stopListener?.();
  stopListener = undefined;
  clearTimeout(idleTimer);
  idleTimer = undefined;
  clearTimeout(overdueTimer);
  setStandIn(false);
  pendingCount = 0;
}

function queueAlert({ scheduleId, routineId, seniorProfileId, ...alert }: AlertScheduleDevice, foundBy: string): void {
  const target = alert.targetProfileId || seniorProfileId;
  if (!scheduleId || (target && !isLinkedProfile(target))) return;
  queuedVersions.set(alert.id, toMillis(alert.updatedAt));
  enqueueAlert(scheduleId, { type: 'routine-alert', scheduleId, routineId, seniorProfileId, source: foundBy });
}

const isNews = ({ id, updatedAt }: AlertScheduleDevice) => queuedVersions.get(id) !== toMillis(updatedAt);

/** Polls when the next alarm is due and the listener has said nothing since. */
function expectNextAlarm(alerts: AlertScheduleDevice[]): void {
  clearTimeout(overdueTimer);
  const coming = alerts.filter(({ status, alertedAt }) => status === 'waiting' && !alertedAt);
  const wait = Math.min(...coming.map(({ setSystemAlarm }) => toMillis(setSystemAlarm))) - Date.now();
  if (wait < timeUnits.WEEK) overdueTimer = setTimeout(() => void pollRingingAlerts(), Math.max(0, wait) + retryTime);
}

/** Finds what the listener would have told: an alarm that was closed without an answer stays closed. */
async function pollForListener(): Promise<void> {
  if (hasPush || !alertListenerDeviceId || !navigator.onLine) return;
  const alerts = await findRingingAlerts(alertListenerDeviceId).catch(() => []); // The next one follows in a moment.
  for (const alert of alerts) if (isNews(alert)) queueAlert(alert, 'web-poll-fallback');
}

function setStandIn(isNeeded: boolean): void {
  clearInterval(standInTimer);
  if (isNeeded) standInTimer = setInterval(() => void pollForListener(), retryTime);
}

function listenAlertScheduleDevices(deviceId: string, seniorIds: string[]): void {
  let known: AlertScheduleDevice[] = [];
  setStandIn(true);
  stopListener = listenToList<AlertScheduleDevice>(
    {
      onLive: (isLive) => setStandIn(!isLive),
      query: ({ db, collection, query, where }) =>
        query(
          collection(db, 'alertScheduleDevices'),
          where('seniorProfileId', 'in', seniorIds),
          where('deviceId', '==', deviceId),
          where('status', 'in', ['waiting', 'ringing', 'snoozed'])
        )
    },
    (alerts) => {
      pendingCount = alerts.length;
      // A record that didn't change is the same object: an alarm that was closed without an answer stays closed.
      const changed = alerts.filter((alert) => !known.includes(alert));
      known = alerts;
      expectNextAlarm(alerts);
      for (const alert of changed) if (alert.status === 'ringing') queueAlert(alert, 'web-alert-device');
      if (!pendingCount) scheduleAlertListenerStop();
    },
    (error) => {
      console.warn(source, 'The listener failed; the next poll starts a new one:', error);
      stopListening();
    }
  );
}

/** Something rings: from now on every change counts. */
export function activateAlertListener(): void {
  clearTimeout(idleTimer);
  idleTimer = undefined;
  const seniorIds = get(alertSubjects);
  if (stopListener || !alertListenerDeviceId || !seniorIds.length) return;
  listenAlertScheduleDevices(alertListenerDeviceId, seniorIds);
}

function scheduleAlertListenerStop(): void {
  if (!hasPush) return;
  idleTimer ??= setTimeout(() => {
    idleTimer = undefined;
    if (hasPush && !pendingCount) stopListening();
  }, idleTime);
}

const readSchedule = (id: string) => fetchRecord<RoutineSchedule>({ collection: 'routineSchedules', id });

/** Whether an alert record still stands for an alarm. One whose occurrence is over or gone is cancelled. */
async function isStillRinging({ id, scheduleId }: AlertScheduleDevice): Promise<boolean> {
  if (!scheduleId) return false;
  try {
    const schedule = await readSchedule(scheduleId);
    if (schedule && !schedule.isDeleted && !finishedStatuses.includes(schedule.status)) {
      // Answered a moment ago: the backend is about to end the alarm, and it must not start once more meanwhile.
      return schedule.status !== 'snoozed' && !isAnswered(schedule);
    }
    await updateRecord('alertScheduleDevices', id, { status: 'cancelled' });
    console.log(source, `Cancelled an orphaned alert: schedule ${scheduleId} is ${schedule?.status ?? 'missing'}.`);
    return false;
  } catch {
    return true; // Rather ring once too often than not at all.
  }
}

/** What rings on a device now. Cleans up after alarms that ended without it. */
export async function findRingingAlerts(deviceId: string): Promise<AlertScheduleDevice[]> {
  const seniorIds = get(alertSubjects);
  if (!seniorIds.length) return [];
  const { records } = await fetchList<AlertScheduleDevice>({
    query: ({ db, collection, query, where }) =>
      query(
        collection(db, 'alertScheduleDevices'),
        where('seniorProfileId', 'in', seniorIds),
        where('deviceId', '==', deviceId),
        where('status', '==', 'ringing')
      )
  });
  const ringing = await Promise.all(records.map(isStillRinging));
  return records.filter((_, index) => ringing[index]);
}

/** Catches what neither push nor listener told. Never fails. */
export async function pollRingingAlerts(): Promise<void> {
  clearTimeout(retryTimer);
  if (!alertListenerDeviceId || !navigator.onLine) return;
  // Set beforehand: on a silent line a poll doesn't even fail.
  retryTimer = setTimeout(() => void pollRingingAlerts(), retryTime);
  try {
    const alerts = await findRingingAlerts(alertListenerDeviceId);
    clearTimeout(retryTimer);
    for (const alert of alerts) queueAlert(alert, 'web-poll-fallback');
    if (alerts.length || !hasPush) activateAlertListener();
  } catch (error) {
    console.warn(source, 'Poll failed:', error);
    if ((error as { code?: string }).code === 'permission-denied') clearTimeout(retryTimer);
    if (!hasPush) activateAlertListener();
  }
}

import { fetchRecord, listenToList } from '../services/listen.ts';
import { toMillis } from '../records/times.ts';
import type { AlertScheduleDevice, RoutineSchedule, Time } from '../records/types.ts';

/** What one device does about one senior's alarms. */
export type DeviceAlerts = {
  /** The alert that rings, else a snoozed one, else the next to come, else the newest. */
  current?: AlertScheduleDevice;
  /** The last one that is over, and when it was answered on this device, if it was. */
  last?: AlertScheduleDevice;
  answeredAt?: Time | null;
};

const byUrgency = ['ringing', 'active', 'snoozed', 'waiting'];
/** Every routine has its next alert waiting, so the last one that rang lies some way down the list. */
const recentCount = 30;

export const ringTimeOf = (alert: AlertScheduleDevice) => alert.alertedAt ?? alert.setSystemAlarm;

/** `recent` is newest first. An alert that was called off before its time never rang. */
export function pickAlerts(open: AlertScheduleDevice[], recent: AlertScheduleDevice[], now: number): DeviceAlerts {
  const [urgent] = open.toSorted(
    (a, b) =>
      byUrgency.indexOf(a.status) - byUrgency.indexOf(b.status) ||
      toMillis(a.setSystemAlarm) - toMillis(b.setSystemAlarm)
  );
  const hasRung = ({ alertedAt, setSystemAlarm, updatedAt }: AlertScheduleDevice) =>
    alertedAt || toMillis(setSystemAlarm) <= Math.min(now, toMillis(updatedAt) || now);
  const [last] = recent
    .filter((alert) => !byUrgency.includes(alert.status) && hasRung(alert))
    .toSorted((a, b) => toMillis(ringTimeOf(b)) - toMillis(ringTimeOf(a)));
  return { current: urgent ?? recent[0], last };
}

async function fetchAnswerTime({ scheduleId, deviceId, updatedAt }: AlertScheduleDevice): Promise<Time | undefined> {
  if (!scheduleId) return;
  // Without the occurrence, only this one time is missing from the card.
  const occurrence = await fetchRecord<RoutineSchedule>({ collection: 'routineSchedules', id: scheduleId }).catch(
    () => null
  );
  const detail = occurrence?.deviceDetails?.[deviceId];
  if (detail?.response && detail.response !== 'none') return detail.respondedAt ?? updatedAt;
}

export function syncDeviceAlerts(
  deviceId: string,
  seniorProfileId: string,
  onAlerts: (alerts: DeviceAlerts) => void
): () => void {
  const lists: { open?: AlertScheduleDevice[]; recent?: AlertScheduleDevice[] } = {};
  let answer: { alert?: AlertScheduleDevice; at?: Time } = {};

  async function report(): Promise<void> {
    if (!lists.open || !lists.recent) return;
    const { current, last } = pickAlerts(lists.open, lists.recent, Date.now());
    const isAsked = last === answer.alert;
    if (!isAsked) answer = { alert: last };
    onAlerts({ current, last, answeredAt: answer.at });
    if (isAsked || !last) return;
    // A slow reply goes to the alert that it was asked for, which may no longer be shown.
    const asked = answer;
    asked.at = await fetchAnswerTime(last);
    if (asked === answer) await report();
  }

  const stops = (['open', 'recent'] as const).map((name) =>
    listenToList<AlertScheduleDevice>(
      {
        query: ({ db, collection, query, where, orderBy, limit }) =>
          query(
            collection(db, 'alertScheduleDevices'),
            where('seniorProfileId', '==', seniorProfileId),
            where('deviceId', '==', deviceId),
            ...(name === 'open'
              ? [where('status', 'in', byUrgency)]
              : [orderBy('createdAt', 'desc'), limit(recentCount)])
          )
      },
      (alerts) => {
        lists[name] = alerts;
        void report();
      },
      (error) => console.error(`[ViewLinked] Snapshot error for device ${deviceId}`, error.message)
    )
  );

  return () => {
    answer = {};
    for (const stop of stops) stop();
  };
}

import { timeUnits } from '#lib/multi/utils/constants.ts';
import { capitalizeFirst } from '#lib/multi/utils/text.ts';
import { fullTime } from '#page/fullTime.ts';
import { ringTimeOf, type DeviceAlerts } from '#stores/devices/deviceAlerts.ts';
import { toMillis } from '#stores/records/times.ts';
import type { DeviceRecord, LinkedSeniorEntry, Time } from '#stores/records/types.ts';
import { nothing } from './devices.ts';

/** Devices check in every 15 minutes; two may go missing. */
const longestSilence = 40 * timeUnits.MINUTE;

export function standingOf(device: DeviceRecord, entry: LinkedSeniorEntry | undefined, now: number) {
  if (entry?.isActive === false) return 'Inactive';
  return now - toMillis(device.lastActive) < longestSilence ? 'Online' : 'Offline';
}

function howLongAgo(time: Time | null | undefined, now: number): string {
  if (!toMillis(time)) return nothing;
  const seconds = Math.floor((now - toMillis(time)) / timeUnits.SECOND);
  if (seconds < 5) return 'Now';
  if (seconds < 60) return `${seconds}s ago`;
  if (seconds < 3600) return `${Math.floor(seconds / 60)}m ago`;
  return seconds < 24 * 3600 ? `${Math.floor(seconds / 3600)}h ago` : fullTime(time);
}

export function deviceAlertStatus(
  { current, last, answeredAt }: DeviceAlerts,
  entry: Partial<LinkedSeniorEntry> | undefined,
  now: number
) {
  const status = current?.status ?? '';
  const isPending = ['waiting', 'ringing', 'snoozed'].includes(status);
  // "active" is how an alarm runs on a silent monitor.
  const isSilent = !!entry?.isSilentMonitor && (isPending || status === 'active');
  const isShown = !!current && !isSilent && entry?.isActive !== false;
  const pendingStatus = isPending ? capitalizeFirst(status) : nothing;
  return {
    serviceStatus: isSilent && ['ringing', 'active'].includes(status) ? 'Silent' : pendingStatus,
    upcomingAlert: isPending ? fullTime(current?.setSystemAlarm) : nothing,
    lastUserAction: howLongAgo(answeredAt, now),
    lastAlert: fullTime(last && ringTimeOf(last)),
    displayAlert: isShown,
    activeSound: isShown && current.soundNotifications !== false && entry?.audioDelay !== '-1',
    soundAt: fullTime(current?.soundAt)
  };
}

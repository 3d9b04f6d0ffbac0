import { devicePriorityLabels } from '#stores/devices/devicePriorities.ts';
import { toMillis } from '#stores/records/times.ts';
import type { RoutineSchedule, ScheduleDeviceDetail } from '#stores/records/types.ts';

export interface RingingDevice {
  name: string;
  priority: string;
  /** When its alarm begins, in milliseconds. */
  at: number;
}

const describe = ({ deviceName, devicePriority, setSystemAlarm }: ScheduleDeviceDetail): RingingDevice => ({
  name: deviceName || 'Device',
  priority: devicePriorityLabels[devicePriority] ?? 'Device',
  at: toMillis(setSystemAlarm)
});

/** The device that began to ring last, and the one that joins it next. */
export function findRingingDevices(
  { deviceDetails = {} }: Pick<RoutineSchedule, 'deviceDetails'>,
  now: number
): { ringing?: RingingDevice; next?: RingingDevice } {
  const devices = Object.values(deviceDetails)
    .filter(({ setSystemAlarm }) => setSystemAlarm)
    .map(describe)
    .sort((a, b) => a.at - b.at);
  // Before the first one's time this device's clock is behind: something rings, or nobody would see this.
  const latest = Math.max(
    0,
    devices.findLastIndex(({ at }) => at <= now)
  );
  return { ringing: devices[latest], next: devices[latest + 1] };
}

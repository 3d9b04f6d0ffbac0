import { twoDigits } from '#lib/multi/utils/time.ts';
import { subjectClock } from '#stores/records/clocks.ts';
import { toDate } from '#stores/records/times.ts';
import type { DeviceRecord, LinkedSeniorEntry, Time } from '#stores/records/types.ts';
import { dateText } from '#ui/pickers/dateRange.ts';
import { displayDate } from '#ui/pickers/dateWheel.ts';

type DeviceType = { label: string; iconClass: string };

const unknownType = { label: 'Unknown Device', iconClass: 'icon-device-mobile-duotone' };
const deviceTypes = new Map<string, DeviceType>([
  ['tv', { label: 'TV', iconClass: 'icon-television-simple-duotone' }],
  ['web', { label: 'Web Browser', iconClass: 'icon-monitor-duotone' }],
  ['desktop', { label: 'Desktop', iconClass: 'icon-monitor-duotone' }],
  ['mobile', { label: 'Mobile', iconClass: 'icon-device-mobile-duotone' }],
  ['watch', { label: 'Watch', iconClass: 'icon-device-mobile-duotone' }],
  ['tablet', { label: 'Tablet', iconClass: 'icon-device-tablet-duotone' }],
  ['unknown', unknownType]
]);

export const findType = (device: DeviceRecord) => deviceTypes.get(device.deviceType);
export const typeOf = (device: DeviceRecord) => findType(device) ?? unknownType;

export const entryOf = (device: DeviceRecord, seniorId: string): LinkedSeniorEntry | undefined =>
  device.linkedSeniors?.[seniorId];
export const isMaster = (device: DeviceRecord, seniorId: string) =>
  entryOf(device, seniorId)?.devicePriority === 'master';

export const nothing = '—';

/** "05/03/2026 14:05:09", by the clock of the person on screen. */
export function fullTime(time: Time | null | undefined, withoutSeconds = false): string {
  const moment = toDate(time);
  if (!moment?.getTime()) return nothing;
  const clock = subjectClock();
  const day = displayDate(dateText(clock.dayOf(moment)), 'dd/mm/yyyy');
  return `${day} ${clock.hourOf(moment)}${withoutSeconds ? '' : `:${twoDigits(moment.getSeconds())}`}`;
}

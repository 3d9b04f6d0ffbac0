import { nameSubject } from '#stores/records/nameSubject.ts';
import type { DeviceRecord, LinkedSeniorEntry } from '#stores/records/types.ts';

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

/** "My Chrome Browser" is hers: whoever manages her would take it for their own, and delete it. */
export const sayWhose = (deviceName: string): string => deviceName.replace(/^My\b/, (my) => nameSubject(my));

export const entryOf = (device: DeviceRecord, seniorId: string): LinkedSeniorEntry | undefined =>
  device.linkedSeniors?.[seniorId];
export const isMaster = (device: DeviceRecord, seniorId: string) =>
  entryOf(device, seniorId)?.devicePriority === 'master';

export const nothing = '—';

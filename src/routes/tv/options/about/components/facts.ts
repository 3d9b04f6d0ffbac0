/*
 * Turns the app's version and the device's raw figures into readable text, and pairs each with the
 * placeholder it replaces. The update date is worked out separately and handed in to `specsOf`.
 */
import type { DeviceInfo } from '#lib/app-template/plugins/essentials.ts';
import type { Wildcard } from '#lib/multi/stores/string.ts';
import { capitalizeFirst } from '#lib/multi/utils/text.ts';

/** A version such as TV.26.04.14.11 holds its day; a shorter one counts as today's. */
export function updateDateOf(version: string, isUsFormat: boolean): string {
  // The leading "TV" is skipped, so TV.26.04.14.11 gives 26, 4 and 14. Date counts months from 0,
  // hence the 1 taken off below.
  const [, year, month, day] = version.split('.').map(Number);
  const date = day === undefined ? new Date() : new Date(2000 + year!, month! - 1, day);
  return date.toLocaleDateString(isUsFormat ? 'en-US' : 'en-GB');
}

export function formatBytes(bytes = 0): string {
  const units = ['B', 'kB', 'MB', 'GB', 'TB', 'PB', 'EB', 'ZB', 'YB'];
  // Below one byte no unit fits and the search gives -1, which is raised to 0 for plain bytes.
  const power = Math.max(
    units.findLastIndex((_, index) => bytes >= 1000 ** index),
    0
  );
  // 3456789000 has power 3 and becomes "3.46 GB". Number drops trailing zeros, so 4.00 reads 4.
  return `${Number((bytes / 1000 ** power).toPrecision(3))} ${units[power]}`;
}

export const specsOf = (info: DeviceInfo, id: string, updateDate: string): Wildcard[] => [
  ['[UPDATE_DATE]', updateDate],
  ['[OS_NAME]', 'Android'],
  ['[OS_VERSION]', info.androidVersion],
  ['[CPU_ARCH]', info.cpuArch],
  ['[MEMORY]', formatBytes(info.totalMemory)],
  ['[STORAGE]', formatBytes(info.totalStorage)],
  ['[RESOLUTION]', `${info.screenWidthPx ?? '--'} x ${info.screenHeightPx ?? '--'} px`],
  ['[DEVICE_ID]', id],
  ['[MANUFACTURER]', capitalizeFirst(info.manufacturer)],
  ['[MODEL]', capitalizeFirst(info.model)]
];

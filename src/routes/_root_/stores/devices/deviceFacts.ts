import { get } from 'svelte/store';
import { getBrowserInfo } from '#lib/app-template/stores/browser.ts';
import { deviceInfo } from '#lib/app-template/stores/model.ts';
import { isNative } from '#lib/multi/utils/native.ts';
import { capitalizeFirst } from '#lib/multi/utils/text.ts';
import type { DeviceRecord } from '../records/types.ts';

/* What this phone or browser says of itself in its `devices` record. */

const joined = (...parts: (string | undefined)[]) => parts.filter(Boolean).join(' ');

/** Operating system, name and version. */
export function describeBrowser(): string {
  const browser = getBrowserInfo();
  return joined(browser?.os, browser?.name, browser?.version);
}

function getModelText(): string {
  const device = get(deviceInfo);
  if (!isNative || !device) return describeBrowser();
  return joined(device.brand, device.model, `(Android ${device.androidVersion ?? ''})`);
}

export function getDeviceFacts() {
  const device = isNative ? get(deviceInfo) : null;
  const browser = getBrowserInfo();
  return {
    deviceType: isNative ? (device?.deviceType?.toLowerCase() ?? 'mobile') : 'web',
    deviceBrand: (isNative ? device?.brand : browser?.name) || 'Unknown',
    deviceModel: getModelText(),
    deviceOsVersion: isNative ? `Android ${device?.androidVersion ?? ''}`.trim() : (browser?.os ?? '')
  } satisfies Partial<DeviceRecord>;
}

/** What the device is called until somebody gives it a name: "My Samsung SM-A556", "My Chrome Browser". */
export function getDefaultDeviceName(): string {
  const device = get(deviceInfo);
  if (isNative && device) return joined('My', capitalizeFirst(device.brand ?? ''), device.model || 'Device');
  const words = (getBrowserInfo()?.name || 'Web').replaceAll('-', ' ').split(' ');
  return joined('My', ...words.map(capitalizeFirst), 'Browser');
}

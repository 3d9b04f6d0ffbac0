import { get, writable } from 'svelte/store';
import { PUBLIC_CONNECTIVITY_URL } from '$app/env/public';
import { persistedSyncStore } from '#lib/multi/reimplement/persistedStore.ts';
import { isWideScreen } from '#lib/multi/stores/media.ts';
import { addressOf } from '#lib/multi/utils/build.ts';
import { errorReporter } from '#lib/multi/utils/clientError.ts';
import { timeUnits } from '#lib/multi/utils/constants.ts';
import { isNative } from '#lib/multi/utils/native.ts';
import { Essentials, type DeviceInfo } from '../plugins/essentials.ts';
import { App, Device, type AppInfo } from '../plugins/published.ts';

export const InterfaceType = { MOBILE: 'Mobile', TABLET: 'Tablet', TV: 'TV' } as const;
export type InterfaceType = (typeof InterfaceType)[keyof typeof InterfaceType];

const clientError = errorReporter('src/lib/app-template/stores/model');
const remembered = <Value>(name: string, initial: Value, like?: unknown) =>
  persistedSyncStore<Value>(`appTemplate.model.${name}:v1`, initial, { like });

/** The native device id; stays empty in a browser, as `deviceInfo` stays null. */
export const deviceId = remembered('deviceId', '');
export const deviceInfo = remembered<DeviceInfo | null>('deviceInfo', null, { deviceType: '' });
export const isTvDevice = remembered('isTvDevice', false);
export const isMobileDevice = remembered('isMobileDevice', false);
export const isTabletDevice = remembered('isTabletDevice', false);

/** The layout that the app uses. In a browser it follows the width, which each window has for itself. */
export const preferredInterface = persistedSyncStore<InterfaceType>(
  'appTemplate.model.preferredInterface:v1',
  InterfaceType.MOBILE,
  { followsOtherTabs: isNative }
);
/** The interface has been decided once. */
export const hasCustomizedInterface = remembered('hasCustomizedInterface', false);
export const hasAlreadyReviewed = remembered('hasAlreadyReviewed', false);

/** The installed app; stays null in a browser. */
export const appInfo = writable<AppInfo | null>(null);
export const isAppInfoLoaded = writable(false);
/** The internet answered the last time somebody asked. */
export const hasInternetConnection = writable(false);

export async function loadDeviceId(): Promise<void> {
  if (!isNative || get(deviceId)) return;
  try {
    const { identifier } = await Device.getId();
    deviceId.set(identifier || crypto.randomUUID());
  } catch (error) {
    clientError(error, 'loadDeviceId', 'LOAD_DEVICE_ID');
  }
}

/** Null in a browser; empty when the device doesn't tell. */
export async function waitForDeviceId(): Promise<string | null> {
  if (!isNative) return null;
  await loadDeviceId();
  return get(deviceId);
}

/** Reads the device record again, with the settings as they are now when `includeRealtime` names them. */
export async function loadDeviceInfo(includeRealtime: 'settings'[] = []): Promise<void> {
  if (!isNative) return;
  try {
    const { deviceInfo: found } = await Essentials.getDeviceInfo({ includeRealtime });
    isTvDevice.set(found.deviceType === 'TV');
    isMobileDevice.set(found.deviceType === 'Mobile');
    isTabletDevice.set(found.deviceType === 'Tablet');
    deviceInfo.set(found);
  } catch (error) {
    clientError(error, 'loadDeviceInfo', 'LOAD_DEVICE_INFO', { params: { includeRealtime } });
  }
}

/** The known device record, read only when there is none. Null in a browser. */
export async function waitForDeviceInfo(): Promise<DeviceInfo | null> {
  if (!isNative) return null;
  if (!get(deviceInfo)) await loadDeviceInfo();
  return get(deviceInfo);
}

export async function loadAppInfo(): Promise<void> {
  if (!isNative) return;
  try {
    appInfo.set(await App.getInfo());
    isAppInfoLoaded.set(true);
  } catch (error) {
    clientError(error, 'loadAppInfo', 'LOAD_APP_INFO');
  }
}

/** Asks a host on the internet: a device can be online in a network that leads nowhere. */
export async function checkInternetConnection(): Promise<void> {
  if (navigator.onLine === false) return hasInternetConnection.set(false);
  try {
    const signal = AbortSignal.timeout(5 * timeUnits.SECOND);
    await fetch(addressOf(PUBLIC_CONNECTIVITY_URL), { method: 'HEAD', mode: 'no-cors', cache: 'no-store', signal });
    hasInternetConnection.set(true);
  } catch {
    hasInternetConnection.set(false); // No answer is the answer.
  }
}

export async function initializeModelStore(): Promise<void> {
  void checkInternetConnection(); // In a network that leads nowhere it takes seconds, and no step needs it.
  await Promise.all([loadDeviceId(), loadDeviceInfo(), loadAppInfo()]);
}

const interfaces: Partial<Record<DeviceInfo['deviceType'], InterfaceType>> = {
  Mobile: InterfaceType.MOBILE,
  Tablet: InterfaceType.TABLET,
  TV: InterfaceType.TV
};

/** Decides the interface from the device, in a browser from the window's width. */
export async function resetInterface(): Promise<void> {
  try {
    const info = await waitForDeviceInfo();
    const byWidth = get(isWideScreen) ? InterfaceType.TABLET : InterfaceType.MOBILE;
    // A watch or a desktop keeps what it had.
    preferredInterface.update((current) => (info ? (interfaces[info.deviceType] ?? current) : byWidth));
    hasCustomizedInterface.set(true);
  } catch (error) {
    clientError(error, 'resetInterface', 'RESET_INTERFACE', { showErrorDialog: true });
  }
}

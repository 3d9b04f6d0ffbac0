import { get } from 'svelte/store';
import { persistedSyncStore } from '#lib/multi/reimplement/persistedStore.ts';
import { errorReporter } from '#lib/multi/utils/clientError.ts';
import { isNative } from '#lib/multi/utils/native.ts';
import { twoDigits } from '#lib/multi/utils/time.ts';
import { waitForDeviceId, waitForDeviceInfo } from './model.ts';

const clientError = errorReporter('src/lib/app-template/stores/visitor');

/** Made once; only clearing the device's storage replaces them. */
export const visitorId = persistedSyncStore('config.visitorId:v1', '');
export const webVisitorId = persistedSyncStore('config.webVisitorId:v1', '');
export const nativeVisitorId = persistedSyncStore('config.nativeVisitorId:v1', '');

/** A new code of sixteen digits, YYMM-DDhh-mmss-rrrr in local time: visitor ids and every link code. */
export function generateVisitorId(): string {
  const now = new Date();
  const time = [now.getFullYear() % 100, now.getMonth() + 1, now.getDate(), now.getHours(), now.getMinutes()];
  const digits = [...time, now.getSeconds()].map(twoDigits).join('');
  // Link codes let people in, so the last digits must not be guessable.
  const random = 1000 + (crypto.getRandomValues(new Uint32Array(1))[0]! % 9000);
  return `${digits}${random}`.replace(/\d{4}(?=\d)/g, '$&-');
}

export function getVisitorId(): string {
  if (!get(visitorId)) visitorId.set(generateVisitorId());
  return get(visitorId);
}

export function getWebVisitorId(): string {
  if (!get(webVisitorId)) webVisitorId.set(`WEB:${getVisitorId()}`);
  return get(webVisitorId);
}

export async function getNativeVisitorId(): Promise<string> {
  getVisitorId();
  if (get(nativeVisitorId)) return get(nativeVisitorId);
  const [info, id] = await Promise.all([waitForDeviceInfo(), waitForDeviceId()]);
  const formatted = `${info?.deviceType?.toUpperCase() ?? 'UNKNOWN'}:${id ?? ''}`;
  // Without the device's id it would be the same on many devices, for ever.
  if (id) nativeVisitorId.set(formatted);
  return formatted;
}

/** Who reports to the maker's API: "TV:" and the device id, in a browser "WEB:" and the visitor code. */
export async function getLocalFormattedDeviceId(): Promise<string> {
  try {
    return isNative ? await getNativeVisitorId() : getWebVisitorId();
  } catch (error) {
    clientError(error, 'getLocalFormattedDeviceId', 'GET_LOCAL_FORMATTED_DEVICE_ID');
    return 'Unknown';
  }
}

export async function initializeVisitorStore(): Promise<void> {
  try {
    getWebVisitorId();
    if (isNative) await getNativeVisitorId();
  } catch (error) {
    clientError(error, 'initializeVisitorStore', 'INITIALIZE_VISITOR_STORE');
  }
}

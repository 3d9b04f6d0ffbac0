import { get } from 'svelte/store';
import { ToviraAlerts, type NativeIdentity } from '#lib/app-template/plugins/toviraAlerts.ts';
import { delay } from '#lib/multi/utils/time.ts';
import { alarmDeviceId, isCaregiverMode, profile } from '#stores/records/declarations.ts';

/* Tells the native alarm plugin on which device it runs, and for whom. */

const source = '[_root_/components/alerts/native/nativeIdentity]';
const pause = 500;

let lastSent = '';
let timer: ReturnType<typeof setTimeout> | undefined;

/** The next identity is sent even if it is the same: the plugin may have lost it. */
export function forgetSentIdentity(): void {
  lastSent = '';
}

/** Never fails. */
export async function syncNativeIdentity(): Promise<void> {
  for (let tries = 0; tries < 3 && !get(alarmDeviceId); tries++) await delay(pause);
  const own = get(profile);
  const identity: NativeIdentity = {
    deviceId: get(alarmDeviceId),
    seniorProfileId: own?.id ?? '',
    seniorName: own?.nickname ?? '',
    seniorPhotoUrl: own?.photoMedia?.downloadUrl ?? '',
    isCaregiverMode: get(isCaregiverMode)
  };
  const { deviceId, seniorProfileId } = identity;
  if (!deviceId) console.warn(source, 'No device id yet; it is tried again when the app comes to the front.');
  const fingerprint = Object.values(identity).join('|');
  if (deviceId && seniorProfileId ? fingerprint === lastSent : !deviceId && !seniorProfileId) return;
  lastSent = fingerprint;
  try {
    await ToviraAlerts.setNativeIdentity(identity);
  } catch (error) {
    forgetSentIdentity();
    console.warn(source, 'The identity did not reach the alarms:', error);
  }
}

/** No stop cancels it: after remote control it is what tells the plugin that caregiver mode is on again. */
export function scheduleIdentitySync(): void {
  clearTimeout(timer);
  timer = setTimeout(() => void syncNativeIdentity(), pause);
}

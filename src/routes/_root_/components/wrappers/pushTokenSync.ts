import { get } from 'svelte/store';
import { PushNotifications } from '#lib/app-template/plugins/pushNotifications.ts';
import { isTvDevice } from '#lib/app-template/stores/model.ts';
import { timeUnits } from '#lib/multi/utils/constants.ts';
import { isNative } from '#lib/multi/utils/native.ts';
import { deviceFcmToken } from '#stores/alerts/alertQueue.ts';
import { alarmDeviceId, isLoggedIn, user } from '#stores/records/declarations.ts';
import { forgetWrittenToken, registerFcmToken } from '#stores/alerts/pushToken.ts';
import { fetchRecord } from '#stores/services/listen.ts';
import { isPushAllowed } from '#stores/alerts/pushClient.ts';
import type { DeviceRecord } from '#stores/records/types.ts';

const repairPeriod = 30 * timeUnits.SECOND;
let lastRepairAt = -Infinity;

async function repair(): Promise<void> {
  lastRepairAt = Date.now();
  forgetWrittenToken();
  await registerFcmToken();
}

async function isAllowed(): Promise<boolean> {
  return isNative ? (await PushNotifications.checkPermissions()).receive === 'granted' : isPushAllowed();
}

async function isTokenStored(deviceId: string): Promise<boolean> {
  const device = await fetchRecord<DeviceRecord>({ collection: 'devices', id: deviceId, idField: 'deviceId' });
  if (device?.fcmToken !== get(deviceFcmToken)) return false;
  // A sign-out that was broken off, in any tab, has told the backend that nobody is here.
  return get(isTvDevice) || device?.signedInProfileId === get(user)?.uid;
}

/** Registers the push token again when permission, worker and records don't fit together. Never fails. */
export async function checkPushToken(): Promise<void> {
  if (!(get(isLoggedIn) || get(isTvDevice)) || Date.now() - lastRepairAt < repairPeriod) return;
  try {
    // Without the permission the registration makes sure that the page listens for alarms by itself. A TV has
    // its token either way, and is checked at each change of its record: it would write it anew all day.
    if (!get(isTvDevice) && !(await isAllowed())) return await repair();
    const hasWorker = isNative || !('serviceWorker' in navigator) || navigator.serviceWorker.controller;
    if (!get(deviceFcmToken) || !hasWorker) return void (await registerFcmToken());
    const deviceId = get(alarmDeviceId);
    if (deviceId && !(await isTokenStored(deviceId))) await repair();
  } catch {
    // Whatever could not be read now is read at the next occasion.
  }
}

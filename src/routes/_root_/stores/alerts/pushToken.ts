import { get } from 'svelte/store';
import { Essentials } from '#lib/app-template/plugins/essentials.ts';
import { listenToPlugin } from '#lib/app-template/plugins/listenToPlugin.ts';
import { PushNotifications } from '#lib/app-template/plugins/pushNotifications.ts';
import { ToviraAlerts } from '#lib/app-template/plugins/toviraAlerts.ts';
import { isTvDevice, waitForDeviceId, waitForDeviceInfo } from '#lib/app-template/stores/model.ts';
import { timeUnits } from '#lib/multi/utils/constants.ts';
import { isNative } from '#lib/multi/utils/native.ts';
import { delay } from '#lib/multi/utils/time.ts';
import { isPageVisible } from '#lib/multi/utils/visibility.ts';
import { deviceFcmToken, registeredProfileKey } from './alertQueue.ts';
import { hasBackend } from '../services/backend.ts';
import { onNextChance } from '../services/network.ts';
import { transact } from '../services/writes.ts';
import { anonUid, profile } from '../records/declarations.ts';
import { handleForegroundMessage } from './foregroundMessages.ts';
import { getIdentity } from '../services/identityService.ts';
import { openPushClient } from './pushClient.ts';
import { takeOverPushes } from './pushOwner.ts';
import type { PushClient } from './pushTypes.ts';
import { forgetAtSignOut, rememberSession } from '../records/session.ts';
import { getCurrentDeviceId, registerWebMasterDevice } from '../devices/ownDevice.ts';
import type { Profile } from '../records/types.ts';
import { setPushAvailable, startWebAlerts } from './webAlerts.ts';

/*
 * The push token of this device: where the backend sends alarms, notes and messages. It is kept on the device's record
 * and on the signed-in person's profile. Nothing here ever fails; whatever didn't work is tried again, here or by
 * `WrapperPushTokenSync`.
 */

const source = '[_root_/stores/fcm]';
const renewAfter = 5 * timeUnits.MINUTE;
const longestWaitForProfile = 5 * timeUnits.SECOND;
const longestWaitForToken = 10 * timeUnits.SECOND;

/** The token that stands in the records, as far as this page knows. */
let writtenToken: string | null = null;
let isRunning = false;
let stopMessages: (() => void) | undefined;
let stopWaiting = () => {};

forgetAtSignOut(() => {
  stopWaiting();
  forgetWrittenToken();
  isRunning = false;
  stopMessages?.();
  stopMessages = undefined;
});

/** Browsers hand the pushes of a hidden page to the service worker, so such a page listens for alarms by itself. */
function updatePushAvailability(): void {
  setPushAvailable(writtenToken !== null && isPageVisible());
}

/** The next registration writes the token even if it is the same. */
export function forgetWrittenToken(): void {
  writtenToken = null;
  deviceFcmToken.set(null);
  updatePushAvailability();
}

async function waitForProfile(): Promise<Profile | null> {
  let stop = () => {};
  const loaded = new Promise<Profile>((resolve) => {
    stop = profile.subscribe((own) => own?.id && resolve(own));
  });
  const own = await Promise.race([loaded, delay(longestWaitForProfile)]);
  stop();
  return own || null;
}

/** Keeps a token that the records don't have yet: alarms look for it on the device, caregivers' messages on the profile. */
async function saveToken(deviceId: string, token: string, deviceType: 'web' | 'native', uid?: string): Promise<void> {
  if (token === writtenToken && token === get(deviceFcmToken)) return;
  const isSameSession = rememberSession();
  if (!hasBackend) return;
  await transact(async (transaction, { db, doc, FieldPath, serverTimestamp }) => {
    const updatedAt = serverTimestamp();
    transaction.set(
      doc(db, 'devices', deviceId),
      { fcmToken: token, fcmTokenUpdatedAt: updatedAt, signedInProfileId: uid },
      { merge: true }
    );
    if (!uid) return; // A TV has no profile.
    // Only an update: a profile must never begin as nothing but a token. A device's id may hold a dot.
    transaction.update(doc(db, 'profiles', uid), new FieldPath('fcmTokens', deviceId), {
      token,
      deviceType,
      updatedAt
    });
  });
  if (!isSameSession()) return;
  writtenToken = token;
  deviceFcmToken.set(token);
  try {
    if (uid) localStorage.setItem(registeredProfileKey, uid);
  } catch {
    // Full storage must not keep messages away. The mark only helps a sign-out that doesn't know whose it is.
  }
}

async function findNativeToken(): Promise<string | null> {
  const { token } = await ToviraAlerts.getFcmToken();
  if (token) return token;
  return new Promise((resolve) => {
    const stops = [
      listenToPlugin(PushNotifications, 'registration', ({ value }) => settle(value)),
      listenToPlugin(PushNotifications, 'registrationError', () => settle(null))
    ];
    const givingUp = setTimeout(() => settle(null), longestWaitForToken);
    function settle(found: string | null): void {
      clearTimeout(givingUp);
      for (const stop of stops) stop();
      resolve(found);
    }
    PushNotifications.register().catch(() => settle(null));
  });
}

function receiveMessages(client: PushClient): void {
  if (stopMessages) return;
  let renewedAt = Date.now();
  function handleVisibility(): void {
    updatePushAvailability();
    if (!isPageVisible() || Date.now() - renewedAt <= renewAfter) return;
    renewedAt = Date.now();
    forgetWrittenToken();
    void registerFcmToken();
  }
  const stopListening = client.onMessage(handleForegroundMessage);
  document.addEventListener('visibilitychange', handleVisibility);
  stopMessages = () => {
    stopListening();
    document.removeEventListener('visibilitychange', handleVisibility);
  };
}

async function registerBrowser(deviceId: string, uid: string): Promise<string | null> {
  // An open page rings also without pushes.
  startWebAlerts(deviceId);
  const isSameSession = rememberSession();
  await takeOverPushes(uid, isSameSession);
  const client = await openPushClient(deviceId);
  const token = await client?.getToken();
  if (!isSameSession()) return null;
  if (client && token) {
    await saveToken(deviceId, token, 'web', uid);
    if (!isSameSession()) return null;
    receiveMessages(client);
  }
  updatePushAvailability();
  return token ?? null;
}

async function registerNative(deviceId: string, uid?: string): Promise<string | null> {
  const isSameSession = rememberSession();
  const token = await findNativeToken();
  if (!token || !isSameSession()) return null;
  await saveToken(deviceId, token, 'native', uid);
  return token;
}

async function register(): Promise<string | null> {
  if (isNative && get(isTvDevice)) return get(anonUid) ? registerNative(get(anonUid)) : null;
  const isSameSession = rememberSession();
  const identity = await getIdentity();
  const own = identity && (await waitForProfile());
  if (!own || own.id !== identity.uid) return null;
  // The device's record first: the token alone would begin one that lacks all the rest.
  if (own.isSenior) await registerWebMasterDevice(own.id);
  await Promise.all([waitForDeviceInfo(), waitForDeviceId()]);
  if (!isSameSession()) return null;
  return (isNative ? registerNative : registerBrowser)(getCurrentDeviceId(), own.id);
}

/** Makes alarms and messages reach this device. Answers the push token, or null when there is none. */
export async function registerFcmToken(): Promise<string | null> {
  if (isRunning) return null;
  const isSameSession = rememberSession();
  isRunning = true;
  try {
    return await register();
  } catch (error) {
    console.warn(source, 'Registration failed:', error);
    // After a sign-out on this device, whoever signs in again counts as away until a registration succeeds.
    stopWaiting();
    if (isSameSession()) stopWaiting = onNextChance(error, () => void registerFcmToken());
    return null;
  } finally {
    // After a sign-out `isRunning` speaks of the next person's registration.
    if (isSameSession()) isRunning = false;
  }
}

/** Asks the user. Answers whether notifications are allowed. */
export async function requestNotificationPermission(): Promise<boolean> {
  try {
    if (isNative) {
      const { postNotifications } = await Essentials.requestPermissions({ permissions: ['postNotifications'] });
      return postNotifications === 'granted';
    }
    return 'Notification' in window && (await Notification.requestPermission()) === 'granted';
  } catch (error) {
    console.warn(source, 'The permission could not be asked for:', error);
    return false;
  }
}

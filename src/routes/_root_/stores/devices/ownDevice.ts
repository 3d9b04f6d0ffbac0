import type { FieldValue, WithFieldValue } from 'firebase/firestore/lite';
import { get } from 'svelte/store';
import { PUBLIC_REGISTER_DEVICE_URL } from '$app/env/public';
import { resendActivationStatistics } from '#lib/app-template/stores/activation.ts';
import { deviceId, waitForDeviceId, waitForDeviceInfo } from '#lib/app-template/stores/model.ts';
import { addressOf } from '#lib/multi/utils/build.ts';
import { errorReporter } from '#lib/multi/utils/clientError.ts';
import { timeUnits } from '#lib/multi/utils/constants.ts';
import { isNative } from '#lib/multi/utils/native.ts';
import { loadReads } from '../services/backend.ts';
import { getDeviceTimezone } from '../records/clocks.ts';
import { currentDeviceId, webDeviceId } from '../records/declarations.ts';
import { getDefaultDeviceName, getDeviceFacts } from './deviceFacts.ts';
import { handedIn } from '../services/handedIn.ts';
import { onNextChance } from '../services/network.ts';
import { normalizeDevice, type StoredRecord } from '../records/normalizers.ts';
import type { LinkedSeniorEntry } from '../records/types.ts';
import { touchDevice, transact, updateRecord } from '../services/writes.ts';
import { forgetAtSignOut, rememberSession } from '../records/session.ts';
import { entryPath, findPublicAddress, getDefaultAudioDelay } from './seniorEntry.ts';

const clientError = errorReporter('_root_/stores/tvLink');

export const checkInPeriod = 15 * timeUnits.MINUTE;
/** A timer may be a moment early. */
const checkInSlack = 30 * timeUnits.SECOND;

/** This device's id; a browser makes its own on first use. */
export function getCurrentDeviceId(): string {
  if (isNative) {
    if (!get(deviceId)) throw new Error('NATIVE_DEVICE_ID_NOT_LOADED');
    return get(deviceId);
  }
  if (!get(webDeviceId)) webDeviceId.set(crypto.randomUUID());
  return get(webDeviceId);
}

/** What a record about this device lacks, and on a phone what has changed since, such as the system's version. */
function findDeviceRepairs(stored: StoredRecord, now: unknown): StoredRecord {
  const repairs: StoredRecord = {};
  for (const [field, value] of Object.entries(getDeviceFacts())) {
    if (isNative ? stored[field] !== value : !stored[field] && value) repairs[field] = value;
  }
  for (const field of ['createdAt', 'lastActive', 'lastCheckIn']) if (!stored[field]) repairs[field] = now;
  if (stored.isOnline === undefined) repairs.isOnline = true;
  if (stored.timezone !== getDeviceTimezone()) repairs.timezone = getDeviceTimezone();
  return repairs;
}

const ownEntry = (seniorProfileId: string, now: FieldValue): WithFieldValue<LinkedSeniorEntry> => ({
  deviceName: getDefaultDeviceName(),
  isActive: true,
  devicePriority: 'master',
  audioDelay: getDefaultAudioDelay(seniorProfileId, 'master'),
  soundNotifications: true,
  isSilentMonitor: false,
  linkedAt: now,
  linkedViaCode: isNative ? 'auto-native' : 'auto-web',
  linkedDeviceModel: getDeviceFacts().deviceModel,
  linkedIpAddress: ''
});

/** The settings that a senior's entry lacks. Whatever the user chose stays, the device's name included. */
function findEntryRepairs(seniorProfileId: string, entry: Partial<LinkedSeniorEntry>, now: FieldValue): StoredRecord {
  const devicePriority = entry.devicePriority ?? (getDeviceFacts().deviceType === 'tv' ? 'primary' : 'master');
  const { linkedIpAddress: _filledInLater, ...standard } = {
    ...ownEntry(seniorProfileId, now),
    devicePriority,
    audioDelay: getDefaultAudioDelay(seniorProfileId, devicePriority)
  };
  const missing = Object.entries(standard).filter(([field]) => !(field in entry));
  return Object.fromEntries(
    missing.map(([field, value]) => [entryPath(seniorProfileId, field as keyof LinkedSeniorEntry), value])
  );
}

/** The one registration of this device since the page was loaded or somebody signed out. */
let registration: Promise<void> | undefined;
let isRegistered = false;
let stopWaiting = () => {};
let lastCheckInAt = 0;

export function resetDeviceLinkState(): void {
  registration = undefined;
  isRegistered = false;
  stopWaiting();
  lastCheckInAt = 0;
}
forgetAtSignOut(resetDeviceLinkState);

/** Makes this phone or browser the senior's own ("master") device, or repairs its record. Never fails. */
export function registerWebMasterDevice(seniorProfileId: string): Promise<void> {
  if (registration) return registration;
  const running = registerOwnDevice(seniorProfileId).then(
    (isDone) => {
      if (registration === running) isRegistered = isDone;
    },
    (error) => {
      if (registration !== running) return; // Signed out meanwhile.
      registration = undefined;
      // Alerts ring only on registered devices, so it must not wait for the next visit.
      stopWaiting();
      stopWaiting = onNextChance(error, () => {
        void registerWebMasterDevice(seniorProfileId).then(checkInWebDevice);
      });
      clientError(error, 'registerWebMasterDevice', 'REGISTER_WEB_MASTER_DEVICE', { params: { seniorProfileId } });
    }
  );
  registration = running;
  return running;
}

async function registerOwnDevice(seniorProfileId: string): Promise<boolean> {
  if (!(await loadReads())) return false;
  await Promise.all([waitForDeviceInfo(), waitForDeviceId()]);
  const id = getCurrentDeviceId();

  // A transaction, because two tabs of one browser are one device.
  const outcome = await transact(async (transaction, { db, doc, arrayUnion, serverTimestamp }) => {
    const reference = doc(db, 'devices', id);
    const now = serverTimestamp();
    const stored = (await transaction.get(reference)).data();
    if (!stored) {
      transaction.set(reference, {
        deviceId: id,
        ...getDeviceFacts(),
        timezone: getDeviceTimezone(),
        linkCode: '',
        linkCodeGeneratedAt: null,
        linkedSeniorProfileIds: [seniorProfileId],
        linkedSeniors: { [seniorProfileId]: ownEntry(seniorProfileId, now) },
        isOnline: true,
        lastActive: now,
        lastCheckIn: now,
        fcmToken: null,
        fcmTokenUpdatedAt: null,
        createdAt: now,
        updatedAt: now
      });
      return { isNew: true, isChanged: true, hasAddress: false };
    }
    const repairs = findDeviceRepairs(stored, now);
    if (!stored.linkedSeniorProfileIds?.includes(seniorProfileId)) {
      // The backend or a push token may have begun the record. What this leaves open, its first reader would write.
      const { updates } = normalizeDevice({ ...stored, linkedSeniors: {} });
      transaction.update(reference, {
        ...updates,
        ...repairs,
        linkedSeniorProfileIds: arrayUnion(seniorProfileId),
        [entryPath(seniorProfileId)]: ownEntry(seniorProfileId, now),
        updatedAt: now
      });
      return { isNew: true, isChanged: false, hasAddress: false };
    }
    const entry = stored.linkedSeniors?.[seniorProfileId];
    if (entry) Object.assign(repairs, findEntryRepairs(seniorProfileId, entry, now));
    const isChanged = Object.keys(repairs).length > 0;
    if (isChanged) transaction.update(reference, { ...repairs, updatedAt: now });
    return { isNew: false, isChanged, hasAddress: !entry || Boolean(entry.linkedIpAddress) };
  });

  if (outcome.isChanged) resendActivationStatistics();
  if (!outcome.hasAddress) void fillInAddress(id, seniorProfileId);
  if (outcome.isNew) void handedIn.registerFcmToken();
  return true;
}

async function fillInAddress(id: string, seniorProfileId: string): Promise<void> {
  try {
    const linkedIpAddress = await findPublicAddress();
    if (!linkedIpAddress) return;
    await updateRecord('devices', id, { [entryPath(seniorProfileId, 'linkedIpAddress')]: linkedIpAddress });
  } catch {
    // Only a hint for the user; the next start tries again.
  }
}

let isReported = false;

/** Tells the backend once per page load what this device is. Never fails. */
export async function registerDeviceViaCloudFunction(): Promise<void> {
  console.log(`[tvLink] registerDeviceViaCloudFunction called — browser=true, hasRegistered=${isReported}`);
  if (isReported) return;
  isReported = true;
  try {
    await Promise.all([waitForDeviceInfo(), waitForDeviceId()]);
    const body = { deviceId: getCurrentDeviceId(), ...getDeviceFacts() };
    console.log('[tvLink] registerDeviceViaCloudFunction — sending:', body);
    const response = await fetch(addressOf(PUBLIC_REGISTER_DEVICE_URL), {
      method: 'POST',
      headers: { 'content-type': 'application/json' },
      body: JSON.stringify(body)
    });
    console.log('[tvLink] registerDeviceViaCloudFunction — response:', await response.json());
  } catch (error) {
    console.warn('[tvLink] registerDeviceViaCloudFunction — failed:', error);
    isReported = false;
  }
}

/** Tells every 15 minutes that this device is still in use. Never fails. */
export async function checkInWebDevice(): Promise<void> {
  await registration;
  const id = get(currentDeviceId);
  if (!isRegistered || !id || !navigator.onLine || Date.now() - lastCheckInAt < checkInPeriod - checkInSlack) return;
  lastCheckInAt = Date.now();
  const isSameSession = rememberSession();
  try {
    await touchDevice(id);
  } catch (error) {
    if (!isSameSession()) return; // Refused, as the person has signed out meanwhile.
    lastCheckInAt = 0;
    clientError(error, 'checkInWebDevice', 'CHECK_IN_WEB_DEVICE');
  }
}

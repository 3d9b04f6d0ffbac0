import { get } from 'svelte/store';
import { PUBLIC_IP_LOOKUP_URL, PUBLIC_REGISTER_DEVICE_URL } from '$app/env/public';
import { resendActivationStatistics } from '#lib/app-template/stores/activation.ts';
import { deviceId, waitForDeviceId, waitForDeviceInfo } from '#lib/app-template/stores/model.ts';
import { addressOf } from '#lib/multi/utils/build.ts';
import { errorReporter } from '#lib/multi/utils/clientError.ts';
import { timeUnits } from '#lib/multi/utils/constants.ts';
import { assertOnline } from '#lib/multi/utils/http.ts';
import { isNative } from '#lib/multi/utils/native.ts';
import { completeMilestone, logAnalyticsEvent } from './analytics.ts';
import { loadFirestore } from './backend.ts';
import {
  activeSeniorProfile,
  currentDeviceId,
  linkedDevices,
  linkedDevicesSynced,
  profile,
  webDeviceId
} from './declarations.ts';
import { getDefaultDeviceName, getDeviceFacts } from './deviceFacts.ts';
import { DeviceLinkError } from './errors.ts';
import { handedIn } from './handedIn.ts';
import { fetchList, listenToList } from './listen.ts';
import { onNextReconnect } from './network.ts';
import { normalizeDevice, type StoredRecord } from './normalizers.ts';
import { toMillis } from './times.ts';
import type { DevicePriority, DeviceRecord, LinkedSeniorEntry } from './types.ts';
import { updateRecord } from './writes.ts';

const clientError = errorReporter('_root_/stores/tvLink');

const codeLifetime = 72 * timeUnits.HOUR;
const maxLinkedSeniors = 6;
const checkInPeriod = 15 * timeUnits.MINUTE;

/** Where the entry of a senior lies in a device's record; several seniors share the record. */
const entryPath = (seniorProfileId: string, field?: keyof LinkedSeniorEntry) =>
  ['linkedSeniors', seniorProfileId, ...(field ? [field] : [])].join('.');

/** This device's id; a browser makes its own on first use. */
export function getCurrentDeviceId(): string {
  if (isNative) {
    if (!get(deviceId)) throw new Error('NATIVE_DEVICE_ID_NOT_LOADED');
    return get(deviceId);
  }
  if (!get(webDeviceId)) webDeviceId.set(crypto.randomUUID());
  return get(webDeviceId);
}

let publicAddress: Promise<string> | undefined;

/** The address that the internet sees, shown to the senior as where a link was made; empty when it can't be found out. */
function findPublicAddress(): Promise<string> {
  publicAddress ??= fetch(`${addressOf(PUBLIC_IP_LOOKUP_URL)}?format=json`)
    .then(async (response) => String((await response.json()).ip ?? ''))
    .catch(() => '');
  return publicAddress;
}

function getDefaultAudioDelay(seniorProfileId: string, priority: DevicePriority): string {
  const senior = [get(activeSeniorProfile), get(profile)].find((person) => person?.id === seniorProfileId);
  return senior?.reminderPreferences?.audioStartDelay?.[priority] ?? (priority === 'master' ? '30s' : '0s');
}

/** The device that shows this code, unless the code is too old or, by an unlucky chance, shown by two. */
export async function findDeviceByLinkCode(code: string): Promise<DeviceRecord | null> {
  try {
    const { records, snapshot } = await fetchList<DeviceRecord>({
      query: ({ db, collection, query, where, limit }) =>
        query(collection(db, 'devices'), where('linkCode', '==', code), limit(2)),
      idField: 'deviceId'
    });
    const [device] = records;
    if (!code || !device?.linkCodeGeneratedAt || snapshot?.size !== 1) return null;
    return Date.now() - toMillis(device.linkCodeGeneratedAt) > codeLifetime ? null : device;
  } catch (error) {
    throw clientError(error, 'findDeviceByLinkCode', 'FIND_DEVICE_BY_LINK_CODE');
  }
}

/** Android web views tell the phone's model in front of "Build/"; other browsers are told by their whole text. */
function describeLinkingDevice(): string {
  const model = /;\s*([^;)]+)\s+Build\//.exec(navigator.userAgent)?.[1];
  return model?.trim() ?? navigator.userAgent.slice(0, 100);
}

/** Lets the device that shows this code ring for a senior. */
export async function linkSeniorToDevice(linkCode: string, seniorProfileId: string): Promise<void> {
  try {
    const firestore = await loadFirestore();
    if (!firestore) return;
    assertOnline();
    const found = await findDeviceByLinkCode(linkCode);
    if (!found) {
      const hint = 'Please check the screen for a fresh code.';
      throw new DeviceLinkError('INVALID_CODE', `No device found with that code, or the code has expired. ${hint}`);
    }
    const linkedIpAddress = await findPublicAddress();
    const { db, doc, runTransaction, arrayUnion, serverTimestamp } = firestore;
    const reference = doc(db, 'devices', found.deviceId);
    await runTransaction(db, async (transaction) => {
      const device = (await transaction.get(reference)).data();
      if (!device) throw new DeviceLinkError('INVALID_CODE', 'Device not found.');
      const seniors: string[] = device.linkedSeniorProfileIds ?? [];
      if (seniors.includes(seniorProfileId)) {
        throw new DeviceLinkError('ALREADY_LINKED', 'Your account is already linked to this device.');
      }
      if (seniors.length >= maxLinkedSeniors) {
        const advice = 'Please unlink one before adding another.';
        throw new DeviceLinkError('TV_FULL', `This device already has ${maxLinkedSeniors} seniors linked. ${advice}`);
      }
      transaction.update(reference, {
        linkedSeniorProfileIds: arrayUnion(seniorProfileId),
        [entryPath(seniorProfileId)]: {
          deviceName: device.deviceName ?? '',
          isActive: true,
          devicePriority: 'primary',
          audioDelay: getDefaultAudioDelay(seniorProfileId, 'primary'),
          soundNotifications: true,
          isSilentMonitor: false,
          linkedAt: serverTimestamp(),
          linkedViaCode: linkCode,
          linkedDeviceModel: describeLinkingDevice(),
          linkedIpAddress
        },
        updatedAt: serverTimestamp()
      });
    });
  } catch (error) {
    if (error instanceof DeviceLinkError) throw error;
    throw clientError(error, 'linkSeniorToDevice', 'LINK_SENIOR_TO_DEVICE', { params: { seniorProfileId } });
  }
  void logAnalyticsEvent('link_tv');
  for (const member of new Set([seniorProfileId, get(profile)?.id])) void completeMilestone('TV_SYNC', member);
}

/** What a record about this device lacks, and on a phone what has changed since, such as the system's version. */
function findDeviceRepairs(stored: StoredRecord, now: unknown): StoredRecord {
  const repairs: StoredRecord = {};
  for (const [field, value] of Object.entries(getDeviceFacts())) {
    if (isNative ? stored[field] !== value : !stored[field] && value) repairs[field] = value;
  }
  for (const field of ['createdAt', 'lastActive', 'lastCheckIn']) if (!stored[field]) repairs[field] = now;
  if (stored.isOnline === undefined) repairs.isOnline = true;
  return repairs;
}

const ownEntry = (seniorProfileId: string, now: unknown) => ({
  deviceName: getDefaultDeviceName(),
  isActive: true,
  devicePriority: 'master' as const,
  audioDelay: getDefaultAudioDelay(seniorProfileId, 'master'),
  soundNotifications: true,
  isSilentMonitor: false,
  linkedAt: now,
  linkedViaCode: isNative ? 'auto-native' : 'auto-web',
  linkedDeviceModel: getDeviceFacts().deviceModel,
  linkedIpAddress: ''
});

/** The settings that a senior's entry lacks. Whatever the user chose stays, the device's name included. */
function findEntryRepairs(seniorProfileId: string, entry: Partial<LinkedSeniorEntry>, now: unknown): StoredRecord {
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
  publicAddress = undefined;
  registration = undefined;
  isRegistered = false;
  stopWaiting();
  lastCheckInAt = 0;
}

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
      stopWaiting = onNextReconnect(() => void registerWebMasterDevice(seniorProfileId));
      clientError(error, 'registerWebMasterDevice', 'REGISTER_WEB_MASTER_DEVICE', { params: { seniorProfileId } });
    }
  );
  registration = running;
  return running;
}

async function registerOwnDevice(seniorProfileId: string): Promise<boolean> {
  const firestore = await loadFirestore();
  if (!firestore) return false;
  await Promise.all([waitForDeviceInfo(), waitForDeviceId()]);
  const { db, doc, runTransaction, arrayUnion, serverTimestamp } = firestore;
  const id = getCurrentDeviceId();
  const reference = doc(db, 'devices', id);
  const now = serverTimestamp();

  // A transaction, because two tabs of one browser are one device.
  const outcome = await runTransaction(db, async (transaction) => {
    const stored = (await transaction.get(reference)).data();
    if (!stored) {
      transaction.set(reference, {
        deviceId: id,
        ...getDeviceFacts(),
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
      transaction.update(reference, {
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

/** All that a device list shows; a new push token, for one, must not redraw it. */
function getVisibleFacts(devices: DeviceRecord[]): string {
  return JSON.stringify(
    devices.map((device) => [
      device.deviceId,
      device.deviceType,
      device.isOnline,
      device.linkCode,
      toMillis(device.lastActive),
      toMillis(device.lastCheckIn),
      device.linkedSeniorProfileIds.toSorted(),
      Object.entries(device.linkedSeniors)
        .toSorted(([a], [b]) => (a < b ? -1 : 1))
        .map(([id, entry]) => [
          id,
          entry?.deviceName,
          entry?.isActive,
          entry?.devicePriority,
          entry?.audioDelay,
          entry?.soundNotifications,
          entry?.isSilentMonitor
        ])
    ])
  );
}

/** Keeps the list of a senior's devices live; `onReady` is called once, when it has been received or refused. */
export function syncLinkedDevices(seniorProfileId: string, onReady?: () => void): () => void {
  let isFirst = true;
  return listenToList<DeviceRecord>(
    {
      query: ({ db, collection, query, where }) =>
        query(collection(db, 'devices'), where('linkedSeniorProfileIds', 'array-contains', seniorProfileId)),
      idField: 'deviceId',
      normalize: normalizeDevice,
      onWriteBackFailed: (error, id) =>
        void clientError(error, 'syncLinkedDevices.migrateWriteback', undefined, { params: { deviceId: id } })
    },
    (devices) => {
      if (isFirst || getVisibleFacts(devices) !== getVisibleFacts(get(linkedDevices))) linkedDevices.set(devices);
      if (!isFirst) return;
      isFirst = false;
      linkedDevicesSynced.set(true);
      onReady?.();
    },
    (error) => {
      clientError(error, 'syncLinkedDevices');
      if (isFirst) onReady?.();
      isFirst = false;
    }
  );
}

/** Tells every 15 minutes that this device is still in use. Never fails. */
export async function checkInWebDevice(): Promise<void> {
  const id = get(currentDeviceId);
  if (!isRegistered || !id || !navigator.onLine || Date.now() - lastCheckInAt < checkInPeriod) return;
  lastCheckInAt = Date.now();
  try {
    const firestore = await loadFirestore();
    const now = firestore?.serverTimestamp();
    await updateRecord('devices', id, { lastCheckIn: now, lastActive: now, isOnline: true });
  } catch (error) {
    lastCheckInAt = 0;
    clientError(error, 'checkInWebDevice', 'CHECK_IN_WEB_DEVICE');
  }
}

/** A device that no longer rings for a senior must not keep alarms that the phone's system has already taken over. */
async function clearLocalAlarms(id: string, reason: string): Promise<void> {
  if (id !== get(currentDeviceId)) return;
  const { ToviraAlerts } = await import('#lib/app-template/plugins/toviraAlerts.ts');
  for (const clear of ['cancelAllAlarms', 'dismissAlarmNotification', 'dismissNoteOverlay'] as const) {
    // The record is what counts; the next synchronisation of the alarms clears what is left.
    await ToviraAlerts[clear]().catch(() => {});
  }
  console.log(`[tvLink] ${reason} — cleared all local alarms`);
}

export type DeviceSettings = Partial<
  Pick<
    LinkedSeniorEntry,
    'deviceName' | 'isActive' | 'devicePriority' | 'audioDelay' | 'soundNotifications' | 'isSilentMonitor'
  >
>;

/** Changes what a device does for one senior. */
export async function updateDeviceSettings(
  id: string,
  seniorProfileId: string,
  settings: DeviceSettings
): Promise<void> {
  try {
    const given = Object.entries(settings).filter(([, value]) => value !== undefined);
    await updateRecord(
      'devices',
      id,
      Object.fromEntries(
        given.map(([field, value]) => [entryPath(seniorProfileId, field as keyof DeviceSettings), value])
      )
    );
    if (settings.isActive === false) await clearLocalAlarms(id, 'Device deactivated');
  } catch (error) {
    const params = { deviceId: id, seniorProfileId };
    throw clientError(error, 'updateDeviceSettings', 'UPDATE_DEVICE_SETTINGS', { params });
  }
}

export async function unlinkSeniorFromDevice(id: string, seniorProfileId: string): Promise<void> {
  try {
    const firestore = await loadFirestore();
    if (!firestore) return;
    await updateRecord('devices', id, {
      linkedSeniorProfileIds: firestore.arrayRemove(seniorProfileId),
      [entryPath(seniorProfileId)]: firestore.deleteField()
    });
    resendActivationStatistics();
    await clearLocalAlarms(id, 'Device unlinked');
  } catch (error) {
    const params = { deviceId: id, seniorProfileId };
    throw clientError(error, 'unlinkSeniorFromDevice', 'UNLINK_SENIOR_FROM_DEVICE', { params });
  }
}

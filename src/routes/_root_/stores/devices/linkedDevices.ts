import { get } from 'svelte/store';
import { resendActivationStatistics } from '#lib/app-template/stores/activation.ts';
import { errorReporter } from '#lib/multi/utils/clientError.ts';
import { hasBackend } from '../services/backend.ts';
import { noteZones } from '../records/clocks.ts';
import { currentDeviceId, linkedDevices, linkedDevicesSynced, profile } from '../records/declarations.ts';
import { listenToList } from '../services/listen.ts';
import { normalizeDevice } from '../records/normalizers.ts';
import { toMillis } from '../records/times.ts';
import type { DeviceRecord, LinkedSeniorEntry } from '../records/types.ts';
import { transact, updateRecordIf, writeFields } from '../services/writes.ts';
import { entryPath } from './seniorEntry.ts';

const clientError = errorReporter('_root_/stores/tvLink');

/** All that a device list shows; a new push token, for one, must not redraw it. */
function getVisibleFacts(devices: DeviceRecord[]): string {
  return JSON.stringify(
    devices.map((device) => [
      device.deviceId,
      device.deviceType,
      device.isOnline,
      device.linkCode,
      device.timezone,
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

let latestStart = 0;
let latestSeniorId: string | undefined;

function forgetDevices(): void {
  linkedDevices.set([]);
  linkedDevicesSynced.set(false);
}

/**
 * Keeps the list of a senior's devices live; `onReady` is called once, when it has been received or refused. The list
 * of the last visit stays until then, unless it is another senior's.
 */
export function syncLinkedDevices(seniorProfileId: string, onReady?: () => void): () => void {
  const start = ++latestStart;
  const isOfAnother = (device: DeviceRecord) => !device.linkedSeniorProfileIds.includes(seniorProfileId);
  if ((latestSeniorId ?? seniorProfileId) !== seniorProfileId || get(linkedDevices).some(isOfAnother)) forgetDevices();
  latestSeniorId = seniorProfileId;
  let isFirst = true;
  const stop = listenToList<DeviceRecord>(
    {
      query: ({ db, collection, query, where }) =>
        query(collection(db, 'devices'), where('linkedSeniorProfileIds', 'array-contains', seniorProfileId)),
      idField: 'deviceId',
      normalize: normalizeDevice,
      onWriteBackFailed: (error, id) =>
        void clientError(error, 'syncLinkedDevices.migrateWriteback', undefined, { params: { deviceId: id } })
    },
    (devices) => {
      noteZones(seniorProfileId, { devices });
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
  return () => {
    stop();
    // Stopped and started again in a row for the same senior, the list stays.
    queueMicrotask(() => start === latestStart && forgetDevices());
  };
}

/** A device that no longer rings for a senior must not keep alarms that the phone's system has already taken over. */
async function clearLocalAlarms(id: string, seniorProfileId: string, reason: string): Promise<void> {
  if (id !== get(currentDeviceId)) return;
  // A senior's phone rings for its owner, whomever he manages.
  const own = get(profile);
  if (own?.isSenior && own.id !== seniorProfileId) return;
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

/** Changes what a device does for one senior; settings that are not given stay as the server has them. */
export async function updateDeviceSettings(
  id: string,
  seniorProfileId: string,
  settings: DeviceSettings
): Promise<void> {
  try {
    const given = Object.entries(settings).filter(([, value]) => value !== undefined);
    let { isActive } = settings;
    const isLinked = await updateRecordIf(
      'devices',
      id,
      (stored) => {
        const { linkedSeniorProfileIds, linkedSeniors } = normalizeDevice(stored ?? {}).data;
        isActive = settings.isActive ?? linkedSeniors[seniorProfileId]?.isActive;
        return linkedSeniorProfileIds.includes(seniorProfileId);
      },
      Object.fromEntries(
        given.map(([field, value]) => [entryPath(seniorProfileId, field as keyof DeviceSettings), value])
      )
    );
    if (!isLinked) throw new Error('The device has been removed.');
    if (isActive === false) await clearLocalAlarms(id, seniorProfileId, 'Device deactivated');
  } catch (error) {
    const params = { deviceId: id, seniorProfileId };
    throw clientError(error, 'updateDeviceSettings', 'UPDATE_DEVICE_SETTINGS', { params });
  }
}

/** The backend answers with a push, and the device shows which one it is. */
export const requestIdentification = (id: string) =>
  writeFields('devices', id, ({ serverTimestamp }) => ({ identifyRequest: serverTimestamp() }));

/** With `keepsMaster`, the senior's last master device stays; the answer is false then. */
export async function unlinkSeniorFromDevice(
  id: string,
  seniorProfileId: string,
  { keepsMaster = false } = {}
): Promise<boolean> {
  try {
    if (!hasBackend) return true;
    const others = get(linkedDevices).filter(({ deviceId }) => deviceId !== id);
    const isUnlinked = await transact(async (transaction, { db, doc, arrayRemove, deleteField, serverTimestamp }) => {
      // Not by the live list: it may be old, and two people may each remove one of two masters.
      const isMaster = async ({ deviceId }: { deviceId: string }) => {
        const stored = (await transaction.get(doc(db, 'devices', deviceId))).data();
        return stored?.linkedSeniors?.[seniorProfileId]?.devicePriority === 'master';
      };
      if (keepsMaster && (await isMaster({ deviceId: id }))) {
        if (!(await Promise.all(others.map(isMaster))).includes(true)) return false;
      }
      transaction.update(doc(db, 'devices', id), {
        linkedSeniorProfileIds: arrayRemove(seniorProfileId),
        [entryPath(seniorProfileId)]: deleteField(),
        updatedAt: serverTimestamp()
      });
      return true;
    });
    if (!isUnlinked) return false;
    resendActivationStatistics();
    await clearLocalAlarms(id, seniorProfileId, 'Device unlinked');
    return true;
  } catch (error) {
    const params = { deviceId: id, seniorProfileId };
    throw clientError(error, 'unlinkSeniorFromDevice', 'UNLINK_SENIOR_FROM_DEVICE', { params });
  }
}

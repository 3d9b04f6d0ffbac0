/*
 * Redeems the code shown on a device's screen, so that the device also rings for one more senior.
 * The code only serves to find the device's id; a transaction then reads that record afresh,
 * checks it and writes the senior's entry. Refusals meant for the user travel as
 * `DeviceLinkError`, while other failures go through `clientError`. The analytics event and the
 * milestones follow only once the link is stored.
 */
import type { WithFieldValue } from 'firebase/firestore/lite';
import { get } from 'svelte/store';
import { errorReporter } from '#lib/multi/utils/clientError.ts';
import { timeUnits } from '#lib/multi/utils/constants.ts';
import { assertOnline } from '#lib/multi/utils/http.ts';
import { completeMilestone, logAnalyticsEvent } from '../services/analytics.ts';
import { hasBackend } from '../services/backend.ts';
import { transact } from '../services/writes.ts';
import { profile } from '../records/declarations.ts';
import { DeviceLinkError, isGuessing, tooManyTries } from '../records/errors.ts';
import { fetchList } from '../services/listen.ts';
import { toMillis } from '../records/times.ts';
import type { DeviceRecord, LinkedSeniorEntry } from '../records/types.ts';
import { entryPath, findPublicAddress, getDefaultAudioDelay } from './seniorEntry.ts';

const clientError = errorReporter('_root_/stores/tvLink');

const codeLifetime = 72 * timeUnits.HOUR;
export const maxLinkedSeniors = 6;

/** The device that shows this code, unless the code is too old or, by an unlucky chance, shown by two. */
export async function findDeviceByLinkCode(code: string): Promise<DeviceRecord | null> {
  try {
    const { records, snapshot } = await fetchList<DeviceRecord>({
      query: ({ db, collection, query, where, limit }) =>
        query(collection(db, 'devices'), where('linkCode', '==', code), limit(2)),
      idField: 'deviceId'
    });
    const [device] = records;
    // The query stops at two records because a second match already proves the code ambiguous.
    if (!code || !device?.linkCodeGeneratedAt || snapshot?.size !== 1) return null;
    // A code exactly 72 hours old still works; one of 73 hours gives null, just like an unknown
    // code.
    return Date.now() - toMillis(device.linkCodeGeneratedAt) > codeLifetime ? null : device;
  } catch (error) {
    if (isGuessing(error)) throw new DeviceLinkError('TOO_MANY_TRIES', tooManyTries);
    throw clientError(error, 'findDeviceByLinkCode', 'FIND_DEVICE_BY_LINK_CODE');
  }
}

/** Android web views tell the phone's model in front of "Build/"; other browsers are told by their whole text. */
function describeLinkingDevice(): string {
  // From "(Linux; Android 14; Pixel 8 Build/X)" this takes "Pixel 8": the match may not cross a
  // semicolon, so "Android 14" is passed over.
  const model = /;\s*([^;)]+)\s+Build\//.exec(navigator.userAgent)?.[1];
  return model?.trim() ?? navigator.userAgent.slice(0, 100);
}

/** Lets the device that shows this code ring for a senior. */
export async function linkSeniorToDevice(linkCode: string, seniorProfileId: string): Promise<void> {
  try {
    if (!hasBackend) return;
    assertOnline();
    const found = await findDeviceByLinkCode(linkCode);
    if (!found) {
      const hint = 'Please check the screen for a fresh code.';
      throw new DeviceLinkError('INVALID_CODE', `No device found with that code, or the code has expired. ${hint}`);
    }
    // Looked up before the transaction, whose function may run again on a conflict. A failed
    // lookup gives an empty text and doesn't prevent the link.
    const linkedIpAddress = await findPublicAddress();
    await transact(async (transaction, { db, doc, arrayUnion, serverTimestamp }) => {
      const reference = doc(db, 'devices', found.deviceId);
      const device = (await transaction.get(reference)).data();
      if (!device) throw new DeviceLinkError('INVALID_CODE', 'Device not found.');
      const seniors: string[] = device.linkedSeniorProfileIds ?? [];
      // Tested before the limit, so a senior already on a full device is told of the existing
      // link, not to unlink somebody.
      if (seniors.includes(seniorProfileId)) {
        throw new DeviceLinkError('ALREADY_LINKED', 'Your account is already linked to this device.');
      }
      // With five seniors a sixth still fits; with six the next is refused. The count comes from
      // the transaction's own read, so two people linking at once can't both take the last place.
      if (seniors.length >= maxLinkedSeniors) {
        const advice = 'Please unlink one before adding another.';
        throw new DeviceLinkError('TV_FULL', `This device already has ${maxLinkedSeniors} seniors linked. ${advice}`);
      }
      // The list of ids and the entry change together, as `syncLinkedDevices` finds devices by the
      // list and shows the settings from the entry. The dotted path leaves other seniors' entries
      // untouched.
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
        } satisfies WithFieldValue<LinkedSeniorEntry>,
        updatedAt: serverTimestamp()
      });
    });
  } catch (error) {
    if (error instanceof DeviceLinkError) throw error;
    throw clientError(error, 'linkSeniorToDevice', 'LINK_SENIOR_TO_DEVICE', { params: { seniorProfileId } });
  }
  void logAnalyticsEvent('link_tv');
  // The set keeps a senior who links a device personally from being counted twice.
  for (const member of new Set([seniorProfileId, get(profile)?.id])) void completeMilestone('TV_SYNC', member);
}

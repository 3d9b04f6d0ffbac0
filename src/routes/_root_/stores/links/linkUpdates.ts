import { generateVisitorId } from '#lib/app-template/stores/visitor.ts';
import { errorReporter } from '#lib/multi/utils/clientError.ts';
import { delay } from '#lib/multi/utils/time.ts';
import type { FirestoreApi } from '../services/backend.ts';
import type { AccessLevelCode, LinkCodeDefaults } from '../records/types.ts';
import { writeFields } from '../services/writes.ts';

const clientError = errorReporter('_root_/stores/profileLinks');

type Fields = Record<string, unknown>;

async function change(
  functionName: string,
  params: Fields,
  path: [collection: string, id: string],
  makeFields: (firestore: FirestoreApi) => Fields
): Promise<void> {
  try {
    await writeFields(...path, makeFields);
  } catch (error) {
    const command = functionName.replace(/[A-Z]/g, '_$&').toUpperCase();
    throw clientError(error, functionName, command, { params });
  }
}

const changeLink = (functionName: string, linkId: string, fields: Fields, params: Fields = {}) =>
  change(functionName, { linkId, ...params }, ['profileLinks', linkId], ({ serverTimestamp }) => ({
    ...fields,
    updatedAt: serverTimestamp()
  }));

/** @public Offered to callers; the screens write a level together with other fields. */
export function updateProfileLinkAccessLevel(linkId: string, accessLevelCode: AccessLevelCode): Promise<void> {
  return changeLink('updateProfileLinkAccessLevel', linkId, { accessLevelCode }, { accessLevelCode });
}

export function requestFullAccess(linkId: string): Promise<void> {
  return changeLink('requestFullAccess', linkId, { hasPendingFullAccessRequest: true });
}

/** Says yes to a request: both fields at once, so that no half of it can fail. */
export function grantFullAccess(linkId: string): Promise<void> {
  return changeLink('grantFullAccess', linkId, {
    accessLevelCode: 'full-account-manager',
    hasPendingFullAccessRequest: false
  });
}

export function clearPendingAccessRequest(linkId: string): Promise<void> {
  return changeLink('clearPendingAccessRequest', linkId, { hasPendingFullAccessRequest: false });
}

export function clearPendingContactRequest(linkId: string): Promise<void> {
  return changeLink('clearPendingContactRequest', linkId, {
    hasPendingContactRequest: false,
    contactRequestMessage: ''
  });
}

/** New codes for both roles. They hold the time, so the pause keeps them apart. */
export async function refreshLinkCodes(profileId: string): Promise<void> {
  const caregiverLinkCode = generateVisitorId();
  await delay(50);
  const seniorLinkCode = generateVisitorId();
  await change('refreshLinkCodes', { uid: profileId }, ['profiles', profileId], ({ serverTimestamp }) => ({
    caregiverLinkCode,
    seniorLinkCode,
    linkCodesGeneratedAt: serverTimestamp()
  }));
}

/** What is proposed to whoever links with the member's code. */
export function saveLinkCodeDefaults(profileId: string, linkCodeDefaults: LinkCodeDefaults): Promise<void> {
  return change('saveLinkCodeDefaults', { uid: profileId }, ['profiles', profileId], () => ({ linkCodeDefaults }));
}

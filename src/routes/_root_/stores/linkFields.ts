import { generateVisitorId } from '#lib/app-template/stores/visitor.ts';
import { errorReporter } from '#lib/multi/utils/clientError.ts';
import { assertOnline } from '#lib/multi/utils/http.ts';
import { delay } from '#lib/multi/utils/time.ts';
import { loadFirestore, type FirestoreApi } from './backend.ts';
import type { AccessLevelCode, LinkCodeDefaults } from './types.ts';

const clientError = errorReporter('_root_/stores/profileLinks');

type Fields = Record<string, unknown>;

/** Changes some fields of one record. Without a network the write would wait silently, so it fails at once. */
async function writeFields(
  functionName: string,
  params: Fields,
  path: [collection: string, id: string],
  fields: (firestore: FirestoreApi) => Fields
): Promise<void> {
  try {
    const firestore = await loadFirestore();
    if (!firestore) return;
    assertOnline();
    await firestore.updateDoc(firestore.doc(firestore.db, ...path), fields(firestore));
  } catch (error) {
    const command = functionName.replace(/[A-Z]/g, '_$&').toUpperCase();
    throw clientError(error, functionName, command, { params });
  }
}

const changeLink = (functionName: string, linkId: string, fields: Fields, params: Fields = {}) =>
  writeFields(functionName, { linkId, ...params }, ['profileLinks', linkId], ({ serverTimestamp }) => ({
    ...fields,
    updatedAt: serverTimestamp()
  }));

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
  await writeFields('refreshLinkCodes', { uid: profileId }, ['profiles', profileId], ({ serverTimestamp }) => ({
    caregiverLinkCode,
    seniorLinkCode,
    linkCodesGeneratedAt: serverTimestamp()
  }));
}

/** What is proposed to whoever links with the member's code. */
export function saveLinkCodeDefaults(profileId: string, linkCodeDefaults: LinkCodeDefaults): Promise<void> {
  return writeFields('saveLinkCodeDefaults', { uid: profileId }, ['profiles', profileId], () => ({ linkCodeDefaults }));
}

import { generateVisitorId } from '#lib/app-template/stores/visitor.ts';
import { errorReporter } from '#lib/multi/utils/clientError.ts';
import { delay } from '#lib/multi/utils/time.ts';
import { toMillis } from '../records/times.ts';
import type { AccessLevelCode, LinkCodeDefaults, Profile, ProfileLink } from '../records/types.ts';
import { inTime } from '../services/inTime.ts';
import { listenToRecord } from '../services/listen.ts';
import { writeProfile } from '../services/writeProfile.ts';
import { updateRecord, updateRecordIf, writeFields, type Changes } from '../services/writes.ts';
import { canManageProfile } from './careCircle.ts';

const clientError = errorReporter('_root_/stores/profileLinks');

type Fields = Record<string, unknown>;

async function reportFailure(functionName: string, params: Fields, writing: Promise<unknown>): Promise<void> {
  try {
    await writing;
  } catch (error) {
    const command = functionName.replace(/[A-Z]/g, '_$&').toUpperCase();
    throw clientError(error, functionName, command, { params });
  }
}

const changeLink = (functionName: string, linkId: string, fields: Changes<ProfileLink>, params: Fields = {}) =>
  reportFailure(functionName, { linkId, ...params }, updateRecord('profileLinks', linkId, fields));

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

/** When the request was left that lies on a link. */
export const requestTimeOf = ({ contactRequestedAt, updatedAt }: Partial<ProfileLink>): number =>
  toMillis(contactRequestedAt ?? updatedAt);

/** Only the request of that moment: a later one may not have reached this device yet, and nobody has read it. */
export function clearPendingContactRequest(linkId: string, at: number): Promise<void> {
  const changes: Changes<ProfileLink> = {
    hasPendingContactRequest: false,
    contactRequestMessage: '',
    contactRequestedAt: null
  };
  const writing = updateRecordIf('profileLinks', linkId, (link) => !!link && requestTimeOf(link) === at, changes);
  return reportFailure('clearPendingContactRequest', { linkId }, writing);
}

/** New codes for both roles. They hold the time, so the pause keeps them apart. */
export async function refreshLinkCodes(profileId: string): Promise<void> {
  const caregiverLinkCode = generateVisitorId();
  await delay(50);
  const seniorLinkCode = generateVisitorId();
  const writing = writeFields('profiles', profileId, ({ serverTimestamp }): Changes<Profile> => ({
    caregiverLinkCode,
    seniorLinkCode,
    linkCodesGeneratedAt: serverTimestamp()
  }));
  await reportFailure('refreshLinkCodes', { uid: profileId }, writing);
}

/**
 * On a slow line the answer to the page's first question about the profile can come after a write, and bring the former offer
 * back for a moment. Once this listener has the new one, all have.
 */
async function waitForOffer(id: string, code: string, { accessLevelCode }: LinkCodeDefaults): Promise<void> {
  let stop = () => {};
  const isTold = new Promise<void>((resolve) => {
    const handleAnswer = (told: Profile | null) => {
      if (told?.seniorLinkCode === code && told.linkCodeDefaults?.accessLevelCode === accessLevelCode) resolve();
    };
    stop = listenToRecord<Profile>({ collection: 'profiles', id }, handleAnswer, () => resolve());
  });
  await inTime(() => isTold, 5).catch(() => {}); // It is written. A line that tells nothing brings nothing back either.
  stop();
}

/**
 * What is proposed to whoever links with the senior's code. Somebody may still hold that code from an offer that was
 * smaller, so one that lets its taker manage the account comes with a new code.
 */
export function saveLinkCodeDefaults(profileId: string, linkCodeDefaults: LinkCodeDefaults): Promise<void> {
  let code = '';
  const writing = writeProfile(profileId, ({ linkCodeDefaults: former = {}, seniorLinkCode }) => {
    const isMore = canManageProfile(linkCodeDefaults) && !canManageProfile(former);
    code = isMore ? generateVisitorId() : seniorLinkCode;
    // The old one is written too: the page shows what it wrote, and an earlier try may have changed the code unheard.
    return { linkCodeDefaults, seniorLinkCode: code };
  }).then((isWritten) => (isWritten ? waitForOffer(profileId, code, linkCodeDefaults) : undefined));
  return reportFailure('saveLinkCodeDefaults', { uid: profileId }, writing);
}

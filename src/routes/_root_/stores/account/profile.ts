import { get } from 'svelte/store';
import { sendActivationStatistics, resendActivationStatistics } from '#lib/app-template/stores/activation.ts';
import { waitForDeviceInfo } from '#lib/app-template/stores/model.ts';
import { generateVisitorId, getLocalFormattedDeviceId } from '#lib/app-template/stores/visitor.ts';
import {
  detectedCity,
  detectedCountry,
  detectedCountryCode,
  detectedIp,
  detectedRegionName,
  gotSuggestedLag
} from '#lib/multi/stores/config.ts';
import { errorReporter } from '#lib/multi/utils/clientError.ts';
import { timeUnits } from '#lib/multi/utils/constants.ts';
import { isNative } from '#lib/multi/utils/native.ts';
import { delay } from '#lib/multi/utils/time.ts';
import { loadFirestore } from '../services/backend.ts';
import { activeSeniorProfileId, profile, user } from '../records/declarations.ts';
import {
  defaultNotificationSettings,
  defaultPrivacySecurity,
  defaultQuietHours,
  defaultReminderPreferences,
  newProfileAppearance
} from '../records/defaults.ts';
import { describeBrowser } from '../devices/deviceFacts.ts';
import { getIdentity, setDisplayName, type Identity } from '../services/identityService.ts';
import { inTime } from '../services/inTime.ts';
import { onReconnect } from '../services/network.ts';
import { profileDefaults, type StoredRecord } from '../records/normalizers.ts';
import { forgetAtSignOut } from '../records/session.ts';
import { findChangedPhoto, findPhotoAddress, findPhotoUpdates, getProvider, uploadOAuthPhoto } from './socialPhoto.ts';
import type { Media, PendingProfileDetails, Profile } from '../records/types.ts';
import { writeProfile, type ProfileChange } from '../services/writeProfile.ts';
import { transact, type Changes } from '../services/writes.ts';

const clientError = errorReporter('_root_/stores/profile');

/** The code that a user quotes to support: date and time in UTC and four random digits. */
export function generateSupportId(): string {
  const time = new Date().toISOString().replace(/\D/g, '').slice(2, 14);
  const random = crypto.getRandomValues(new Uint32Array(1))[0]! % 10_000;
  return (time + String(random).padStart(4, '0')).replace(/\d{4}(?=\d)/g, '$&-');
}

/** Codes tell the time they were made at, so two of one person must not be made at the same moment. */
async function makeLinkCodes() {
  const caregiverLinkCode = generateVisitorId();
  await delay(50);
  return { caregiverLinkCode, seniorLinkCode: generateVisitorId() };
}

/** Where the person was when they came, as far as it was found out. */
function detectedPlace() {
  const known = (value: string) => (get(gotSuggestedLag) ? value : '');
  return {
    registrationIP: known(get(detectedIp)),
    registrationCountryCode: known(get(detectedCountryCode)),
    registrationCountryName: known(get(detectedCountry)),
    registrationRegionName: known(get(detectedRegionName)),
    registrationCityName: known(get(detectedCity))
  };
}

async function describeDevice(): Promise<string> {
  const device = await waitForDeviceInfo();
  return device ? ['Android', device.manufacturer, device.model].filter(Boolean).join(' ') : describeBrowser();
}

/** All that must be known before the transaction: it may run several times. */
type Prepared = Awaited<ReturnType<typeof makeLinkCodes>> & {
  identity: Identity;
  details: PendingProfileDetails;
  photoMedia: Media | null;
  visitorId: string;
  deviceModel: string;
};

function newProfile({ identity, details, photoMedia, ...facts }: Prepared): Omit<Profile, 'createdAt' | 'pulseAt'> {
  const provider = getProvider(identity);
  return {
    ...profileDefaults,
    id: identity.uid,
    supportId: generateSupportId(),
    nickname: identity.displayName || details.nickname || '',
    email: identity.email ?? '',
    phone: identity.phoneNumber ?? '',
    ...detectedPlace(),
    registrationReferrerCode: '',
    registrationVisitorId: facts.visitorId,
    registrationDeviceModel: facts.deviceModel,
    registrationProvider: provider,
    binType: isNative ? 'apk' : 'web',
    caregiverLinkCode: facts.caregiverLinkCode,
    seniorLinkCode: facts.seniorLinkCode,
    linkCodesGeneratedAt: null,
    linkedCaregiverIds: [],
    notificationSettings: defaultNotificationSettings,
    reminderPreferences: defaultReminderPreferences,
    quietHours: defaultQuietHours,
    appearance: newProfileAppearance,
    privacySecurity: defaultPrivacySecurity,
    genderId: details.genderId ?? '',
    birthday: details.birthday ?? null,
    insuranceCardPhotos: [],
    photoMedia,
    socialPhotoSource: provider === 'google' || provider === 'facebook' ? provider : null,
    socialPhotoUrl: findPhotoAddress(identity)
  };
}

/** A closed account comes back with its roles, settings and facts, and with new link codes. */
function reopenedProfile(
  { identity, details, photoMedia, ...codes }: Prepared,
  stored: Partial<Profile>
): Changes<Profile> {
  const { registrationCountryCode, registrationCountryName } = detectedPlace();
  return {
    isDeleted: false,
    status: 'N',
    nickname: identity.displayName || details.nickname || stored.nickname || '',
    email: identity.email ?? '',
    phone: identity.phoneNumber ?? '',
    photoMedia,
    socialPhotoSource: photoMedia ? getProvider(identity) : null,
    socialPhotoUrl: identity.photoURL ?? null,
    registrationCountryCode,
    registrationCountryName,
    caregiverLinkCode: codes.caregiverLinkCode,
    seniorLinkCode: codes.seniorLinkCode,
    linkCodesGeneratedAt: new Date()
  };
}

/** What an existing profile still lacks. What was typed at registration never replaces what is stored. */
function missingFields({ details, ...codes }: Prepared, stored: Partial<Profile>): StoredRecord {
  const missing: StoredRecord = {};
  for (const field of ['genderId', 'birthday', 'nickname'] as const) {
    if (details[field] && !stored[field]) missing[field] = details[field];
  }
  if (!stored.caregiverLinkCode) missing.caregiverLinkCode = codes.caregiverLinkCode;
  if (!stored.seniorLinkCode) missing.seniorLinkCode = codes.seniorLinkCode;
  if (stored.linkCodesGeneratedAt === undefined) missing.linkCodesGeneratedAt = null;
  return missing;
}

/** Profiles checked since the page was loaded, with the check that is or was running. */
const checks = new Map<string, Promise<void>>();
const shortestPause = 5 * timeUnits.SECOND;
const longestPause = 5 * timeUnits.MINUTE;
let pause = shortestPause;
let stopWaiting = () => {};

function forgetCheckedProfiles(): void {
  checks.clear();
  stopWaiting();
  pause = shortestPause;
}
forgetAtSignOut(forgetCheckedProfiles);

/** Makes sure that whoever signed in has a complete profile: creates, reopens or completes it, once per page load. */
export async function checkAndCreateUserProfile(
  identity: Identity | null,
  details?: PendingProfileDetails | null
): Promise<void> {
  if (!identity || checks.has(identity.uid)) return;
  const check = checkProfile(identity, details ?? {});
  checks.set(identity.uid, check);
  try {
    await check;
  } catch (error) {
    if (checks.get(identity.uid) !== check) return; // Signed out meanwhile.
    checks.delete(identity.uid);
    retryLater(identity, details);
    throw clientError(error, 'checkAndCreateUserProfile', 'CHECK_AND_CREATE_USER_PROFILE');
  }
}

/**
 * The identity service has nothing new to report when the network returns, so nobody else would ask again. A backend
 * that fails while the network is there is asked again after growing pauses.
 */
function retryLater(identity: Identity, details?: PendingProfileDetails | null): void {
  stopWaiting();
  const retry = () => {
    stopWaiting();
    checkAndCreateUserProfile(identity, details).catch(() => {}); // Reported, and waiting for the next chance.
  };
  const stopListening = onReconnect(retry);
  const timer = setTimeout(retry, pause);
  pause = Math.min(2 * pause, longestPause);
  stopWaiting = () => {
    stopListening();
    clearTimeout(timer);
  };
}

async function checkProfile(identity: Identity, details: PendingProfileDetails): Promise<void> {
  const firestore = await loadFirestore();
  if (!firestore) return;
  // Only the server knows whether there is a profile: an empty cache would say no.
  const stored = (await firestore.getDocFromServer(firestore.doc(firestore.db, 'profiles', identity.uid))).data();
  const isOpen = stored && stored.isDeleted !== true;

  const photoUpdates = isOpen ? await findPhotoUpdates(identity, stored) : {};
  const prepared: Prepared = {
    identity,
    details,
    ...(await makeLinkCodes()),
    photoMedia: !isOpen && identity.photoURL ? await uploadOAuthPhoto(identity.photoURL) : null,
    visitorId: await getLocalFormattedDeviceId(),
    deviceModel: await describeDevice()
  };

  const findUpdates = (current: Partial<Profile>) => ({ ...photoUpdates, ...missingFields(prepared, current) });
  // Even a transaction that writes nothing is refused and repeated when the record changes meanwhile, as at a start.
  if (isOpen && !Object.keys(findUpdates(stored)).length) return void sendActivationStatistics({ tag: 'login' });

  // Another tab or device may be doing the same, and the person may already have chosen a role there.
  const tag = await transact(async (transaction, { db, doc, serverTimestamp }) => {
    const reference = doc(db, 'profiles', identity.uid);
    const current = (await transaction.get(reference)).data();
    if (!current) {
      const times = { createdAt: serverTimestamp(), linkCodesGeneratedAt: serverTimestamp(), pulseAt: new Date() };
      transaction.set(reference, { ...newProfile(prepared), ...times });
      return 'register';
    }
    if (current.isDeleted === true) {
      transaction.update(reference, { ...reopenedProfile(prepared, current), pulseAt: serverTimestamp() });
      return 'register';
    }
    const updates = findUpdates(current);
    if (Object.keys(updates).length) transaction.update(reference, updates);
    return 'login';
  });
  void sendActivationStatistics({ tag });
}

/** Writes the own profile; a display name also goes to the identity. */
export async function updateUserProfile(fields: ProfileChange, displayName?: string): Promise<void> {
  const uid = get(user)?.uid;
  if (!uid) throw new Error('User is not authenticated. Please log in again.');
  try {
    // Right after the registration the profile may still be on its way. A failed check has been reported.
    // Another tab may have told of the person before this one has begun its check.
    if (get(profile)?.isDeleted !== false)
      await inTime(() => getIdentity().then(() => checks.get(uid)?.catch(() => {})));
    if (!(await writeProfile(uid, fields))) return;
    resendActivationStatistics();
    const identity = await getIdentity();
    if (displayName && identity && identity.displayName !== displayName) await setDisplayName(identity, displayName);
  } catch (error) {
    throw clientError(error, 'updateUserProfile', 'UPDATE_USER_PROFILE');
  }
}

export async function updateActiveSeniorProfile(fields: ProfileChange): Promise<void> {
  const uid = get(activeSeniorProfileId);
  if (!uid) throw new Error('No active senior profile selected.');
  try {
    await writeProfile(uid, fields);
  } catch (error) {
    throw clientError(error, 'updateActiveSeniorProfile', 'UPDATE_ACTIVE_SENIOR_PROFILE');
  }
}

/** Follows a photo that was changed at Google or Facebook, as long as the user has not chosen another one. */
export async function refreshSocialPhoto(identity: Identity): Promise<void> {
  const stored = get(profile);
  const updates = stored && (await findChangedPhoto(identity, stored));
  if (updates) await writeProfile(identity.uid, updates);
}

import { get } from 'svelte/store';
import { resendActivationStatistics } from '#lib/app-template/stores/activation.ts';
import { errorReporter } from '#lib/multi/utils/clientError.ts';
import { timeUnits } from '#lib/multi/utils/constants.ts';
import { completeMilestone, logAnalyticsEvent } from '../services/analytics.ts';
import { hasBackend } from '../services/backend.ts';
import { activeSeniorProfile, activeSeniorProfileId, profile, profileLinks, user } from '../records/declarations.ts';
import { defaultCustomPermissions } from '../records/defaults.ts';
import { isGuessing, LinkError, tooManyTries } from '../records/errors.ts';
import { noteOwnEnd } from './circleNews.ts';
import { fetchProfileById, forgetPeople, rememberPerson } from './linkedProfiles.ts';
import { fetchList } from '../services/listen.ts';
import { transact } from '../services/writes.ts';
import { forgetLinks, showNewLink } from './liveLinks.ts';
import { forgetAtSignOut } from '../records/session.ts';
import { toMillis } from '../records/times.ts';
import type { Profile, ProfileLink } from '../records/types.ts';

const clientError = errorReporter('_root_/stores/profileLinks');

/** What either side may say about the other while linking. */
export type LinkOptions = Partial<
  Pick<
    ProfileLink,
    | 'accessLevelCode'
    | 'title'
    | 'seniorTitle'
    | 'notes'
    | 'photos'
    | 'defaultPhotoId'
    | 'relationship'
    | 'customPermissions'
  >
>;

export function clearProfileLinkCaches(): void {
  forgetLinks();
  forgetPeople();
}
forgetAtSignOut(clearProfileLinkCaches);

export function getLinkedProfileIds(): string[] {
  const ids = get(profileLinks).flatMap((link) => [link.seniorProfileId, link.caregiverProfileId]);
  return [...new Set(ids.filter(Boolean))];
}

/** Link codes let strangers in, so the screens that show them renew old ones. */
export function areLinkCodesStale(person: Profile | null): boolean {
  if (!person) return false;
  if (!person.linkCodesGeneratedAt) return true;
  return Date.now() - toMillis(person.linkCodesGeneratedAt) > 3 * timeUnits.HOUR;
}

/**
 * The account that shows a code at this moment. Codes are made of the time and four digits, so two people can have the
 * same one; then it belongs to nobody, because the wrong person must never be let in.
 */
export async function findProfileByLinkCode(
  field: 'caregiverLinkCode' | 'seniorLinkCode',
  code: string
): Promise<Profile | null> {
  try {
    const { records, snapshot } = await fetchList<Profile>({
      query: ({ db, collection, query, where, limit }) =>
        query(collection(db, 'profiles'), where(field, '==', code), limit(2))
    });
    const [found] = records;
    if (!found || snapshot?.size !== 1) return null;
    rememberPerson(found.id, found);
    return found;
  } catch (error) {
    if (isGuessing(error)) throw new LinkError('TOO_MANY_TRIES', tooManyTries);
    throw clientError(error, 'findProfileByLinkCode', 'FIND_PROFILE_BY_LINK_CODE', { params: { field } });
  }
}

/**
 * Links a senior and a caregiver. Both sides may do so at the same moment, so the link is read and written in one
 * transaction: the counters of both profiles always equal the number of their live links. The backend takes it only
 * after a look-up of the other side's code, so screens call `connectWith…Code`.
 */
export async function createProfileLink(
  seniorProfileId: string,
  caregiverProfileId: string,
  options: LinkOptions = {}
): Promise<string> {
  const id = `${seniorProfileId}_${caregiverProfileId}`;
  const fields = {
    isDeleted: false,
    deletedAt: null,
    isDisabledBySenior: false,
    disabledBySeniorAt: null,
    isDisabledByCaregiver: false,
    disabledByCaregiverAt: null,
    status: 'N' as const,
    seniorProfileId,
    caregiverProfileId,
    accessLevelCode: options.accessLevelCode ?? '',
    title: options.title ?? '',
    seniorTitle: options.seniorTitle ?? '',
    notes: options.notes ?? '',
    relationship: options.relationship ?? '',
    photos: options.photos ?? [],
    defaultPhotoId: options.defaultPhotoId ?? null,
    seniorPhotos: [],
    seniorDefaultPhotoId: null,
    customPermissions: { ...(options.customPermissions ?? defaultCustomPermissions) }
  };
  try {
    if (!hasBackend) return '';
    await transact(async (transaction, { db, doc, increment, arrayUnion, serverTimestamp }) => {
      const reference = doc(db, 'profileLinks', id);
      const existing = await transaction.get(reference);
      if (existing.exists() && existing.data().isDeleted !== true) {
        throw new LinkError('ALREADY_CONNECTED', 'These accounts are already linked.');
      }
      transaction.set(reference, { ...fields, createdAt: serverTimestamp(), updatedAt: serverTimestamp() });
      transaction.update(doc(db, 'profiles', seniorProfileId), {
        totalLinks: increment(1),
        linkedCaregiverIds: arrayUnion(caregiverProfileId)
      });
      transaction.update(doc(db, 'profiles', caregiverProfileId), { totalLinks: increment(1) });
    });
  } catch (error) {
    if (error instanceof LinkError) throw error;
    if ((error as { code?: string }).code === 'permission-denied' && get(user)?.uid === caregiverProfileId) {
      const advice = 'If you are already in the same care circle, ask them to enter your code instead.';
      throw new LinkError('REFUSED', `You cannot connect with this code. ${advice}`);
    }
    throw clientError(error, 'createProfileLink', 'CREATE_PROFILE_LINK', {
      params: { seniorProfileId, caregiverProfileId }
    });
  }

  resendActivationStatistics();
  void logAnalyticsEvent('connect_caregiver');
  for (const member of new Set([seniorProfileId, caregiverProfileId])) void completeMilestone('FAM', member);
  const now = new Date();
  await showNewLink({ ...fields, id, createdAt: now, updatedAt: now });
  return id;
}

const requireUserId = () => {
  const userId = get(user)?.uid;
  if (!userId) throw new Error('User is not authenticated. Please log in again.');
  return userId;
};

const canLinkToSelf = (person: Profile) => person.isSenior && person.isCaregiver;

/** The senior's side: enters the code that a caregiver shows. */
export async function connectWithCaregiverCode(code: string, options: LinkOptions = {}) {
  if (!hasBackend) return { nickname: '', profileId: '', linkId: '', photoUrl: null };
  const userId = requireUserId();
  const caregiver = await findProfileByLinkCode('caregiverLinkCode', code);
  if (!caregiver) throw new LinkError('INVALID_CODE', 'No account found with that code.');
  const managedId = get(activeSeniorProfileId);
  const seniorId = managedId ?? userId;
  if (caregiver.id === seniorId && !canLinkToSelf(caregiver)) {
    throw new LinkError('SELF_LINK', 'You cannot link this account to itself.');
  }
  if (!caregiver.isCaregiver) {
    throw new LinkError('ROLE_MISMATCH', 'The entered code belongs to a Senior account, not a Caregiver.');
  }
  const senior = managedId ? get(activeSeniorProfile) : get(profile);
  const linkId = await createProfileLink(seniorId, caregiver.id, {
    ...options,
    title: options.title ?? caregiver.nickname,
    seniorTitle: options.seniorTitle ?? senior?.nickname
  });
  return {
    nickname: caregiver.nickname || 'Your Caregiver',
    profileId: caregiver.id,
    linkId,
    photoUrl: caregiver.photoMedia?.downloadUrl ?? null
  };
}

/** The caregiver's side: whose code it is that a senior shows. */
export async function findSeniorByLinkCode(code: string) {
  if (!hasBackend) return { nickname: '', seniorProfileId: '', defaultRelationship: '' };
  const userId = requireUserId();
  const senior = await findProfileByLinkCode('seniorLinkCode', code);
  if (!senior) throw new LinkError('INVALID_CODE', 'No account found with that code.');
  if (senior.id === userId && !canLinkToSelf(senior)) {
    throw new LinkError('SELF_LINK', 'You cannot link your account to itself.');
  }
  if (!senior.isSenior) {
    throw new LinkError('INVALID_CONNECTION', 'The entered code belongs to a Caregiver account, not a Senior.');
  }
  return {
    nickname: senior.nickname || 'Your Senior',
    seniorProfileId: senior.id,
    defaultRelationship: senior.linkCodeDefaults?.relationship ?? ''
  };
}

/** The caregiver's side: enters the code that a senior shows. What the caregiver may do is the senior's choice alone. */
export async function connectWithSeniorCode(
  code: string,
  options: Omit<LinkOptions, 'accessLevelCode' | 'customPermissions'> = {}
) {
  if (!hasBackend) return { nickname: '', linkId: '' };
  const { nickname, seniorProfileId } = await findSeniorByLinkCode(code);
  // Just found by its code, so this is no second read.
  const senior = await fetchProfileById(seniorProfileId);
  const defaults = senior?.linkCodeDefaults;
  const linkId = await createProfileLink(seniorProfileId, requireUserId(), {
    ...options,
    relationship: options.relationship ?? defaults?.relationship,
    title: options.title ?? get(profile)?.nickname,
    seniorTitle: options.seniorTitle ?? senior?.nickname,
    accessLevelCode: defaults?.accessLevelCode,
    customPermissions: defaults?.customPermissions
  });
  return { nickname, linkId };
}

/** Ends a link for both sides. One that is already gone changes nothing, so both may end it at the same moment. */
export async function deleteProfileLink(linkId: string, role: 'senior' | 'caregiver'): Promise<void> {
  try {
    if (!hasBackend) return;
    const isDeletedNow = await transact(async (transaction, { db, doc, increment, arrayRemove, serverTimestamp }) => {
      const reference = doc(db, 'profileLinks', linkId);
      const link = (await transaction.get(reference)).data();
      if (!link || link.isDeleted === true) return false;
      transaction.update(reference, {
        isDeleted: true,
        deletedAt: serverTimestamp(),
        updatedAt: serverTimestamp(),
        status: role === 'senior' ? 'DS' : 'DC'
      });
      transaction.update(doc(db, 'profiles', link.seniorProfileId!), {
        totalLinks: increment(-1),
        linkedCaregiverIds: arrayRemove(link.caregiverProfileId)
      });
      transaction.update(doc(db, 'profiles', link.caregiverProfileId!), { totalLinks: increment(-1) });
      return true;
    });
    noteOwnEnd(linkId);
    if (isDeletedNow) resendActivationStatistics();
  } catch (error) {
    throw clientError(error, 'deleteProfileLink', 'DELETE_PROFILE_LINK', { params: { linkId, role } });
  }
}

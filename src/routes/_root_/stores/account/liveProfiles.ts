import { errorReporter } from '#lib/multi/utils/clientError.ts';
import { activeSeniorProfile, profile } from '../records/declarations.ts';
import { normalizeProfile } from '../records/normalizers.ts';
import { confirmSignIn, endSession } from '../services/identityService.ts';
import { listenToRecord } from '../services/listen.ts';

const clientError = errorReporter('_root_/stores/profile');

/** A closed account or an ended link is refused a moment before its listener is stopped; the store keeps what it has. */
const noteRefusal = (error: Error) => console.warn('[_root_/stores/profile] The listener has ended:', error);

/**
 * Keeps the own profile live. Only a sign-out empties the store, which other tabs share; a profile that is deleted brings
 * one about.
 */
export function syncUserProfile(uid: string): () => void {
  let isThere = false;
  return listenToRecord(
    {
      collection: 'profiles',
      id: uid,
      idField: null,
      normalize: normalizeProfile,
      onWriteBackFailed(error) {
        console.warn(`[_root_/stores/profile] Profile migration writeback failed for uid=${uid}`);
        clientError(error, 'syncUserProfile.migrateWriteback', undefined, { params: { uid } });
      }
    },
    (record) => {
      // Until the sign-in has made it, its absence is no news.
      if (!record) return void (isThere && endSession().catch(() => {})); // The next start finds no profile either.
      isThere = true;
      profile.set(record);
      // Closed on another device, or about to be reopened by this sign-in: the identity service knows which.
      if (record.isDeleted) void confirmSignIn();
    },
    noteRefusal
  );
}

/** Keeps the managed senior's profile live. */
export function syncActiveSeniorProfile(seniorUid: string): () => void {
  return listenToRecord(
    {
      collection: 'profiles',
      id: seniorUid,
      idField: null,
      normalize: normalizeProfile,
      onWriteBackFailed: (error) =>
        void clientError(error, 'syncActiveSeniorProfile.migrateWriteback', undefined, { params: { seniorUid } })
    },
    // Screens wait for a record with this id, and an old one may not hold its own.
    (record) => activeSeniorProfile.set(record && { ...record, id: seniorUid }),
    noteRefusal
  );
}

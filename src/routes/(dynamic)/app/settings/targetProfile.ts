import { derived, get } from 'svelte/store';
import { activeSeniorProfile, profile } from '#stores/records/declarations.ts';
import { updateActiveSeniorProfile, updateUserProfile } from '#stores/account/profile.ts';

/** Whose settings these are: the managed senior's while a caregiver manages one, else one's own. */
export const targetProfile = derived([activeSeniorProfile, profile], ([managed, own]) => managed ?? own);

/** Replaces whole fields of that profile. */
export function updateTargetProfile(fields: Parameters<typeof updateUserProfile>[0]): Promise<void> {
  return get(activeSeniorProfile) ? updateActiveSeniorProfile(fields) : updateUserProfile(fields);
}

import { get } from 'svelte/store';
import { activeSeniorProfileId, subjectId, subjectProfile } from '../records/declarations.ts';
import type { Profile } from '../records/types.ts';
import { updateActiveSeniorProfile, updateUserProfile } from './profile.ts';

/* Changes to the profile of the person on screen. Reading it takes only the stores `subjectId` and `subjectProfile`. */

interface Options {
  /** Whom the form was filled from, if it has been open for a while. */
  loadedId?: string;
  /** A new name, which one's own identity takes too. */
  displayName?: string;
}

/** Replaces whole fields. It refuses, with a sentence for the user, rather than let them land on somebody else. */
export async function updateSubjectProfile(
  fields: Partial<Omit<Profile, 'id'>>,
  { loadedId, displayName }: Options = {}
): Promise<void> {
  if (loadedId && loadedId !== get(subjectId)) {
    throw new Error('Nothing was saved: you are no longer in the profile that this form shows.');
  }
  if (!get(subjectProfile)) throw new Error('The profile is still loading. Please try again.');
  await (get(activeSeniorProfileId) ? updateActiveSeniorProfile(fields) : updateUserProfile(fields, displayName));
}

type Group = 'notificationSettings' | 'reminderPreferences' | 'appearance' | 'privacySecurity' | 'quietHours';

/** Changes some settings of a group, which is stored whole: the defaults, under what is stored, under the change. */
export function updateSubjectSettings<Name extends Group>(
  group: Name,
  defaults: Profile[Name],
  change: Partial<Profile[Name]>
): Promise<void> {
  return updateSubjectProfile({ [group]: { ...defaults, ...get(subjectProfile)?.[group], ...change } });
}

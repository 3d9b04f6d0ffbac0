import { get } from 'svelte/store';
import { activeSeniorProfileId, subjectId, subjectProfile } from '../records/declarations.ts';
import type { Profile } from '../records/types.ts';
import type { ProfileChange } from '../services/writeProfile.ts';
import { updateActiveSeniorProfile, updateUserProfile } from './profile.ts';

/* Changes to the profile of the person on screen. Reading it takes only the stores `subjectId` and `subjectProfile`. */

interface Options {
  /** Whom the form was filled from, if it has been open for a while. */
  loadedId?: string;
  /** A new name, which one's own identity takes too. */
  displayName?: string;
}

/** Refuses, with a sentence for the user, rather than let a change land on somebody else. */
export function assertSubject(loadedId?: string): void {
  if (loadedId && loadedId !== get(subjectId)) {
    throw new Error('Nothing was saved: you are no longer in the profile that this form shows.');
  }
  if (!get(subjectProfile)) throw new Error('The profile is still loading. Please try again.');
}

/** Replaces whole fields. */
export async function updateSubjectProfile(
  fields: ProfileChange,
  { loadedId, displayName }: Options = {}
): Promise<void> {
  assertSubject(loadedId);
  await (get(activeSeniorProfileId) ? updateActiveSeniorProfile(fields) : updateUserProfile(fields, displayName));
}

export type Group = 'notificationSettings' | 'reminderPreferences' | 'appearance' | 'privacySecurity';
export type SettingsChange<Name extends Group> = { [Key in keyof Profile[Name]]?: Partial<Profile[Name][Key]> };

/** Lays settings over each other, key by key, also inside their groups. */
export function overlay<Settings extends object>(base: Settings, ...layers: (object | undefined)[]): Settings {
  const merged = { ...base } as Record<string, unknown>;
  for (const [key, value] of layers.flatMap((layer) => Object.entries(layer ?? {}))) {
    merged[key] = typeof value === 'object' && value ? { ...(merged[key] as object), ...value } : value;
  }
  return merged as Settings;
}

/** Changes some settings of a group, which is stored whole: the defaults, under what is stored, under the change. */
export function updateSubjectSettings<Name extends Group>(
  group: Name,
  defaults: Profile[Name],
  change: SettingsChange<Name>
): Promise<void> {
  return updateSubjectProfile((stored) => ({ [group]: overlay(defaults, stored[group], change) }));
}

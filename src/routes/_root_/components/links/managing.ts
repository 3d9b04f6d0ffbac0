import { get } from 'svelte/store';
import { leaveFor } from '#navigation/navigationGate.ts';
import { paths } from '#navigation/paths.ts';
import {
  activeSeniorLink,
  activeSeniorProfileId,
  activeSeniorProfileLinkId,
  isCaregiverMode
} from '#stores/records/declarations.ts';
import type { ProfileLink } from '#stores/records/types.ts';

/* Whose profile a caregiver works in: a senior's, through the link between them, or with null their own. */

export function setManaged(link: ProfileLink | null): void {
  activeSeniorProfileId.set(link?.seniorProfileId ?? null);
  activeSeniorProfileLinkId.set(link?.id ?? null);
  activeSeniorLink.set(link);
  isCaregiverMode.set(!link);
}

/**
 * First the page, then the person: the dashboard is there for both, and an editor can ask on the way. False when somebody
 * stayed, or a second press finds it done.
 */
export async function changeManaged(link: ProfileLink | null): Promise<boolean> {
  if (location.pathname !== paths.dashboard && !(await leaveFor(paths.dashboard))) return false;
  // Not by the link's id: the former release left that behind when somebody disconnected.
  if (get(activeSeniorProfileId) === (link?.seniorProfileId ?? null)) return false;
  setManaged(link);
  return true;
}

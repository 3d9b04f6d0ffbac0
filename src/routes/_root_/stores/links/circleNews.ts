import { get } from 'svelte/store';
import { canManageProfile } from './careCircle.ts';
import { areLinksKnown } from './liveLinks.ts';
import { knownCaregivers, profileLinks, user } from '../records/declarations.ts';
import { leaveMessage } from '../records/standingMessages.ts';
import { toMillis } from '../records/times.ts';

/**
 * Tells a senior who has come into the care circle, and who has gone: a code can be entered long after it was read out,
 * perhaps by a stranger, and whoever manages the profile can remove a daughter. Somebody who `isLooking` at the circle
 * sees it.
 */
export function followCircle(isLooking: () => boolean): () => void {
  function compare(): void {
    if (!get(areLinksKnown)) return;
    const links = get(profileLinks).filter(({ seniorProfileId }) => seniorProfileId === get(user)?.uid);
    const known = get(knownCaregivers);
    const isSame = known?.length === links.length && links.every(({ id }) => known.some((one) => one.id === id));
    if (isSame) return;
    knownCaregivers.set(links.map(({ id, title, resolvedNickname }) => ({ id, name: title || resolvedNickname })));
    // On a new device everybody would pass for new.
    if (!known || isLooking()) return;
    for (const { id, name } of known) {
      if (links.some((link) => link.id === id)) continue;
      leaveMessage({ id: `circle ${id}`, text: `${name} is no longer your caregiver.` });
    }
    for (const link of links) {
      if (known.some(({ id }) => id === link.id)) continue;
      const right = canManageProfile(link) ? 'can manage your profile' : 'can see your records';
      const advice = `If you don't know them, delete them under "Care".`;
      const text = `${link.resolvedNickname} is now your caregiver and ${right}. ${advice}`;
      leaveMessage({ id: `circle ${link.id}`, text, at: toMillis(link.createdAt) });
    }
  }

  const stops = [areLinksKnown.subscribe(compare), profileLinks.subscribe(compare)];
  return () => {
    for (const stop of stops) stop();
  };
}

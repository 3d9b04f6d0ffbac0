import { get } from 'svelte/store';
import { canManageProfile } from './careCircle.ts';
import { areLinksKnown } from './liveLinks.ts';
import { knownCaregivers, profile, profileLinks, standingMessages } from '../records/declarations.ts';
import { leaveMessage, takeBackMessages } from '../records/standingMessages.ts';
import { toMillis } from '../records/times.ts';

/** Links that were ended on this page: whoever did so knows. */
const endedHere = new Set<string>();

/**
 * Tells a senior who has come into the care circle, and who has gone: a code can be entered long after it was read out,
 * perhaps by a stranger, and whoever manages the profile can remove a daughter.
 */
export function followCircle(): () => void {
  function compare(): void {
    // A sign-out in another tab empties the lists here, too, the profile first. Nobody has gone.
    const own = get(profile);
    if (!own || !get(areLinksKnown)) return;
    const links = get(profileLinks).filter(({ seniorProfileId }) => seniorProfileId === own.id);
    const known = get(knownCaregivers);
    const present = links.map(({ id, title, resolvedNickname }) => ({ id, name: title || resolvedNickname }));
    if (JSON.stringify(present) !== JSON.stringify(known)) knownCaregivers.set(present);
    if (!known) return; // On a new device everybody would pass for new.
    const gone = known.filter(({ id }) => !links.some((link) => link.id === id));
    const come = links.filter(({ id }) => !known.some((one) => one.id === id));
    // She may have followed the advice: what was told of them before is no longer true.
    takeBackMessages(({ id }) => [...gone, ...come].some((one) => id === `circle ${one.id}`));
    // It also stands in the profile of somebody whom they look after, and must not seem to be about that person's circle.
    const [address, place] = own.isCaregiver ? [`For ${own.nickname}: `, ' in your own profile'] : ['', ''];
    for (const { id } of come) endedHere.delete(id);
    for (const { id, name } of gone.filter((one) => !endedHere.has(one.id))) {
      leaveMessage({ id: `circle ${id}`, text: `${address}${name} is no longer your caregiver.` });
    }
    // On a bad line the name comes later than the link, and she may change what they can do.
    const told = links.filter((link) => get(standingMessages).some(({ id }) => id === `circle ${link.id}`));
    for (const link of [...come, ...told]) {
      const right = canManageProfile(link) ? 'can manage your profile' : 'can see your records';
      const advice = `If you don't know them, delete them under "Care"${place}.`;
      const text = `${address}${link.resolvedNickname} is now your caregiver and ${right}. ${advice}`;
      leaveMessage({ id: `circle ${link.id}`, text, at: toMillis(link.createdAt) });
    }
  }

  const stops = [areLinksKnown, profile, profileLinks].map((store) => store.subscribe(compare));
  return () => {
    for (const stop of stops) stop();
  };
}

/** For a page that has said itself who came, or gone. */
export const takeBackNews = (linkId: string): void => takeBackMessages(({ id }) => id === `circle ${linkId}`);

/** The list may tell of it before, or only afterwards. */
export function noteOwnEnd(linkId: string): void {
  endedHere.add(linkId);
  takeBackNews(linkId);
}

import { get } from 'svelte/store';
import { standingMessages } from './declarations.ts';
import type { StandingMessage } from './types.ts';

/*
 * Messages that somebody counts on. They stand on every page until they have been read: nobody may be looking when they
 * come. What goes by itself is a toast.
 */

/** More than anybody reads, on a page that stood open for weeks. The feed has them all. */
const most = 20;

/** A call for help stays above missed doses, and both above what has piled up for weeks. */
const rankOf = ({ linkId, scheduleId }: StandingMessage) => (linkId ? 0 : scheduleId ? 1 : 2);

/** One with the same id gives way to it. */
export function leaveMessage({ at = Date.now(), ...message }: Omit<StandingMessage, 'at'> & { at?: number }): void {
  standingMessages.update((messages) => {
    // Told once more, as with each change of a link: it keeps its place.
    const isSame = (one: StandingMessage) => one.id === message.id && one.at === at && one.text === message.text;
    if (messages.some(isSame)) return messages;
    const others = messages.filter(({ id }) => id !== message.id);
    return [{ at, ...message }, ...others].sort((one, other) => rankOf(one) - rankOf(other)).slice(0, most);
  });
}

export function takeBackMessages(isOver: (message: StandingMessage) => boolean): void {
  if (!get(standingMessages).some(isOver)) return;
  standingMessages.update((messages) => messages.filter((one) => !isOver(one)));
}

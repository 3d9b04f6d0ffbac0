import { standingMessages } from './declarations.ts';
import type { StandingMessage } from './types.ts';

/*
 * Messages that somebody counts on. They stand on every page until they have been read: nobody may be looking when they
 * come. What goes by itself is a toast.
 */

/** More than anybody reads, on a page that stood open for weeks. The feed has them all. */
const most = 20;

/** One with the same id gives way to it. */
export function leaveMessage({ at = Date.now(), ...message }: Omit<StandingMessage, 'at'> & { at?: number }): void {
  standingMessages.update((messages) => {
    // Told once more, as with each change of a link: it keeps its place.
    if (messages.some((one) => one.id === message.id && one.at === at)) return messages;
    return [{ at, ...message }, ...messages.filter(({ id }) => id !== message.id)].slice(0, most);
  });
}

export function takeBackMessages(isOver: (message: StandingMessage) => boolean): void {
  standingMessages.update((messages) => (messages.some(isOver) ? messages.filter((one) => !isOver(one)) : messages));
}

import type { Attachment } from 'svelte/attachments';

/** Takes the focus once it is shown. Not at once: the router clears the focus when a page has arrived. */
export function autoFocus(milliseconds = 1): Attachment<HTMLElement> {
  return (element) => {
    const timer = setTimeout(() => element.focus(), milliseconds);
    return () => clearTimeout(timer);
  };
}

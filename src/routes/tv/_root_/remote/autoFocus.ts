import type { Attachment } from 'svelte/attachments';
import { findByFocusId } from '#lib/multi/components/ring/reach.ts';

/** Takes the focus once it is shown. Not at once: the router clears the focus when a page has arrived. */
export function autoFocus(milliseconds = 1): Attachment<HTMLElement> {
  return (element) => {
    const timer = setTimeout(() => element.focus(), milliseconds);
    return () => clearTimeout(timer);
  };
}

/**
 * The same by focus id; returns what calls it off. Unlike `focusElement` it is never dropped for an earlier request,
 * so the last one wins.
 */
export function focusSoon(focusId: string, milliseconds = 100): () => void {
  const timer = setTimeout(() => findByFocusId(focusId)[0]?.focus(), milliseconds);
  return () => clearTimeout(timer);
}

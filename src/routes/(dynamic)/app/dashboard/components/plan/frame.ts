import type { Attachment } from 'svelte/attachments';

/* The page scrolls inside the app's frame, under its header. */

const header = () => document.querySelector<HTMLElement>('[data-container-focus-id="container-header"]');

export const findScroller = (): HTMLElement => header()?.parentElement ?? document.documentElement;

/** Calls back once the element is in sight, or a little before. */
export const whenNear =
  (callback: () => void): Attachment<HTMLElement> =>
  (element) => {
    const observer = new IntersectionObserver(
      (entries) => {
        if (!entries.some(({ isIntersecting }) => isIntersecting)) return;
        observer.disconnect();
        callback();
      },
      { root: findScroller(), rootMargin: '200px' }
    );
    observer.observe(element);
    return () => observer.disconnect();
  };

/** Lets the page grow above what is on screen, without moving it. */
export async function growAbove(grow: () => Promise<void>): Promise<void> {
  const scroller = findScroller();
  // Some browsers would do it by themselves, but not at the very top.
  scroller.style.overflowAnchor = 'none';
  const height = scroller.scrollHeight;
  await grow();
  scroller.scrollBy({ top: scroller.scrollHeight - height, behavior: 'instant' });
  requestAnimationFrame(() => (scroller.style.overflowAnchor = ''));
}

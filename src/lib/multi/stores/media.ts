/*
 * Turns the window's width into flags for layouts. Each flag adds its setter to the shared
 * `updates`, and `updateMedia` runs them all with the current width. Nothing here listens for
 * resizing, so the flags change only when that is called.
 */
import { writable } from 'svelte/store';
import { errorReporter } from '../utils/clientError.ts';
import { hasWindow } from '../utils/hasWindow.ts';

const clientError = errorReporter('src/lib/multi/stores/media');

const innerWidth = () => (hasWindow ? window.innerWidth : 0);

export const windowWidth = writable(innerWidth());
export const windowHeight = writable(0);
/** The height before any keyboard opened. */
export const firstWindowHeight = writable(0);

const updates: ((width: number) => void)[] = [];
/**
 * Both ends count: 1280 covers 1230 to 1330.
 */
const isNear = (screen: number) => (width: number) => Math.abs(width - screen) <= 50;

/** A flag of the window's width, right from the start, so that a phone doesn't begin with a tablet's layout. */
function widthFlag(test: (width: number) => boolean) {
  // Width 0 means unknown and gives false; otherwise it would pass as a narrow screen.
  const flag = writable(innerWidth() > 0 && test(innerWidth()));
  updates.push((width) => flag.set(test(width)));
  return { subscribe: flag.subscribe };
}

export const isSD = widthFlag(isNear(640));
export const isHD = widthFlag(isNear(1280));
export const isFHD = widthFlag(isNear(1920));
export const is2K = widthFlag(isNear(2560));
export const is4K = widthFlag(isNear(3840));
export const is8K = widthFlag(isNear(7680));
export const isNarrowScreen = widthFlag((width) => width < 1024);
export const isWideScreen = widthFlag((width) => width >= 1024);

export function updateMedia(): void {
  try {
    const width = innerWidth();
    // An unknown width leaves the flags as they were.
    if (width) for (const update of updates) update(width);
  } catch (error) {
    throw clientError(error, 'updateMedia', 'UPDATE_MEDIA');
  }
}

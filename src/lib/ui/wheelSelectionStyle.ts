import { writable } from 'svelte/store';

/** How a person sets a wheel: some can't swipe steadily, others press by mistake. */
export const wheelSelectionStyles = {
  'scroll-and-tap': { allowScroll: true, allowTap: true },
  'scroll-only': { allowScroll: true, allowTap: false },
  'tap-only': { allowScroll: false, allowTap: true }
} as const;
export type WheelSelectionStyle = keyof typeof wheelSelectionStyles;

/** For all wheels that have no style of their own. The care data sets it from the profile that is in view. */
export const wheelSelectionStyle = writable<WheelSelectionStyle>('scroll-and-tap');

import { writable } from 'svelte/store';

/** How a person sets a wheel: some can't swipe steadily, others press by mistake. */
export const wheelSelectionStyles = {
  'scroll-and-tap': { allowScroll: true, allowTap: true },
  'scroll-only': { allowScroll: true, allowTap: false },
  'tap-only': { allowScroll: false, allowTap: true }
} as const;
export type WheelSelectionStyle = keyof typeof wheelSelectionStyles;

const standard: WheelSelectionStyle = 'scroll-and-tap';

/** For all wheels that have no style of their own. It is set from the profile that is in view. */
export const wheelSelectionStyle = writable<WheelSelectionStyle>(standard);

/** Reads the style of a record, which may have none or one that this version doesn't know. */
export const toWheelSelectionStyle = (text: string | undefined): WheelSelectionStyle =>
  text && text in wheelSelectionStyles ? (text as WheelSelectionStyle) : standard;

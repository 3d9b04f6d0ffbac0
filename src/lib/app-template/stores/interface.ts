import { derived, writable } from 'svelte/store';
import { deviceInfo, InterfaceType, preferredInterface } from './model.ts';

/** The phone's interface. Not a test of the screen's size: a wide browser window shows the tablet's. */
export const isMobileView = derived(preferredInterface, (preferred) => preferred === InterfaceType.MOBILE);
export const isTabletView = derived(preferredInterface, (preferred) => preferred === InterfaceType.TABLET);
export const isTvView = derived(preferredInterface, (preferred) => preferred === InterfaceType.TV);
export const isWideView = derived([isTabletView, isTvView], ([isTablet, isTv]) => isTablet || isTv);

/** Compares the Android level; in a browser there is none, and every such flag is false. */
const sdkIs = (test: (sdkVersion: number) => boolean) =>
  derived(deviceInfo, (info) => info?.sdkVersion !== undefined && test(info.sdkVersion));

export const isBelowSdk29 = sdkIs((level) => level < 29);
export const isSdk29OrAbove = sdkIs((level) => level >= 29);

/** @public */
export const isBelowSdk30 = sdkIs((level) => level < 30),
  isBelowSdk31 = sdkIs((level) => level < 31),
  isBelowSdk32 = sdkIs((level) => level < 32),
  isSdk30OrAbove = sdkIs((level) => level >= 30);

/** @public Some devices of these two levels demand the access to all files and have no page to grant it. */
export const isAllFilesSettingsNotOpenable = derived(
  deviceInfo,
  (info) => !!info && [30, 31].includes(info.sdkVersion) && info.isManageAllFilesSettingsOpenable === false
);

/** The soft keyboard is up; its height in pixels. */
export const isInputFocused = writable(false);
export const keyboardHeight = writable(0);

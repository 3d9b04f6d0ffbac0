import { defaultPalette } from '../theme/palette.ts';
import { settingsOf } from './settingsOf.ts';

const setting = settingsOf('customization');

/** How solid the side bar is, from 1 to 10. */
export const backgroundTransparency = setting('backgroundTransparency_v2', 7);
export const isBackgroundBlurEnabled = setting('isBackgroundBlurEnabled', false);
export const buttonColor = setting('buttonColor', '#45A560');
/** Follows `buttonColor`. */
export const palette = setting('palette', defaultPalette);

export const displayTopBar = setting('displayTopBar', true);
export const displayInputSources = setting('displayInputSources', false);
export const showSystemSettings = setting('showSystemSettings', true);
export const showNetworkSettings = setting('showNetworkSettings', true);
export const showLanguageSelector = setting('showLanguageSelector', true);
export const showThemeSwitch = setting('showThemeSwitch', true);
export const showBluetoothStatus = setting('showBluetoothStatus', true);
export const showNetworkStatus = setting('showNetworkStatus', true);
export const showDateTime = setting('showDateTime', true);

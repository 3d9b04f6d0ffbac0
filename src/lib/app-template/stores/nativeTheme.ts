import { get } from 'svelte/store';
import { isDark } from '#lib/multi/stores/theme.ts';
import { logBootStep } from '#lib/multi/utils/boot.ts';
import { errorReporter } from '#lib/multi/utils/clientError.ts';
import { NavigationBar, SplashScreen, StatusBar, StatusBarStyle } from '../plugins/published.ts';
import { deviceInfo } from './model.ts';

const clientError = errorReporter('src/lib/app-template/stores/nativeTheme');

/** Colours the system's status and navigation bars like the app. */
export async function applyNativeTheme(): Promise<void> {
  const dark = get(isDark);
  await StatusBar.setStyle({ style: dark ? StatusBarStyle.Dark : StatusBarStyle.Light });
  await StatusBar.setBackgroundColor({ color: dark ? '#030712' : '#ffffff' });
  await NavigationBar.setColor({ color: dark ? '#111827' : '#f3f4f6', darkButtons: !dark });
}

/** The app's own colours are there, so the splash screen can go. A TV has no system bars. */
export async function synchronizeNativeTheme(): Promise<void> {
  logBootStep('Syncing visual theme');
  try {
    if (get(deviceInfo)?.deviceType !== 'TV') await applyNativeTheme();
  } catch (error) {
    clientError(error, 'synchronizeNativeTheme > applyNativeTheme', 'SYNC_NATIVE_THEME');
  }
  try {
    await SplashScreen.hide();
  } catch (error) {
    clientError(error, 'synchronizeNativeTheme', 'SYNC_NATIVE_THEME');
  }
}

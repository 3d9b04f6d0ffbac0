import { onMount } from 'svelte';
import { Essentials } from '#lib/app-template/plugins/essentials.ts';
import { isNative } from '#lib/multi/utils/native.ts';
import { isPageVisible } from '#lib/multi/utils/visibility.ts';

/** Whether alerts may appear over other apps and the locked screen, as it is set now. Fails when the device doesn't tell. */
export async function isOverlayAllowed(): Promise<boolean> {
  const { deviceInfo } = await Essentials.getDeviceInfo({ includeRealtime: ['settings'] });
  return !!deviceInfo.isDisplayOverOtherAppsEnabled;
}

/**
 * The way to the permission's page in the device's settings. `onreturn` hears how it stands when the user comes back
 * from there. Returns what sets out; in a browser that does nothing.
 */
export function createSettingsTrip(onreturn: (granted: boolean) => void): () => Promise<void> {
  let isAway = false;

  async function handleVisibility(): Promise<void> {
    if (!isPageVisible() || !isAway) return;
    isAway = false;
    // Whoever can't be sure is better asked once more.
    onreturn(await isOverlayAllowed().catch(() => false));
  }

  onMount(() => {
    const handler = () => void handleVisibility();
    document.addEventListener('visibilitychange', handler);
    return () => document.removeEventListener('visibilitychange', handler);
  });

  return async function setOut() {
    if (!isNative) return;
    isAway = true;
    try {
      await Essentials.openDisplayOverOtherAppsSettings();
    } catch {
      isAway = false; // The device has no such page. The header's reminder stays.
    }
  };
}

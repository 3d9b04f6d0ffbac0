/*
 * Browser side of the essentials plugin. Calls that need the device reject, some others only warn
 * or do nothing, and a few are carried out with web APIs: clipboard, localStorage and the screen
 * wake lock. Permission and state queries at the end give fixed answers.
 */
import { deafListener, failing, silent, unimplemented, warning } from './browserSide.ts';
import type { EssentialsPlugin } from './essentialsPlugin.ts';

/**
 * Checks just the one method that is needed, so a browser that can write but not read still gets
 * its writing.
 */
function clipboard(method: 'readText' | 'writeText'): Clipboard {
  // Old browsers, and every browser on a page without https, have none.
  const found = navigator.clipboard as Clipboard | undefined;
  if (!found?.[method]) throw unimplemented('Clipboard API not available in this browser.');
  return found;
}

export const EssentialsWeb: EssentialsPlugin = {
  ...failing('checkPermissions', 'getPermissionStates', 'requestPermissions'),
  ...failing('openSettings', 'openAndroidSettings', 'openAccessibilitySettings', 'openDateTimeSettings'),
  ...failing('openNetworkSettings', 'openDisplayOverOtherAppsSettings', 'openPackageUsageStatsSettings'),
  ...failing('openDeveloperSettings', 'openScreensaverSettings', 'getDeviceInfo', 'sendToBackground'),
  ...failing('openAppOnGooglePlay', 'openDeepLink', 'openPackageSettings', 'requestHomeRole', 'pickFile', 'openFile'),
  ...failing('uploadFile', 'cancelUpload', 'isUploadCancelled', 'downloadFile', 'cancelDownload'),
  ...failing('isDownloadCancelled', 'showDownloadsFolder', 'deleteFile'),
  ...failing('isBluetoothConnected', 'getInputs', 'launchInput', 'isMouseConnected'),
  ...warning('forceWebViewRerender', 'scheduleAlarm', 'cancelAlarm', 'dismissAlarmNotification', 'cancelAllAlarms'),
  ...warning('openExactAlarmSettings', 'openFullScreenIntentSettings', 'requestIgnoreBatteryOptimizations'),
  ...silent('unfreezeSystemScreensaver'),

  getSystemPulseData: async () => ({ batteryHealth: 'Good' }),
  // `clipboard` throws at once, but inside an async function that becomes a rejection, which is
  // how the other methods fail too.
  readClipboardText: async () => ({ value: await clipboard('readText').readText() }),
  writeClipboardText: async ({ text }) => clipboard('writeText').writeText(text),

  setStorageItem: async ({ key, value }) => localStorage.setItem(key, value),
  // A key that was never stored gives null, as the plugin's type allows.
  getStorageItem: async ({ key }) => ({ value: localStorage.getItem(key) }),
  removeStorageItem: async ({ key }) => localStorage.removeItem(key),
  // Empties the whole localStorage of the origin, including entries that were not written through
  // `setStorageItem`.
  clearStorage: async () => localStorage.clear(),
  getStorageKeys: async () => ({ keys: Object.keys(localStorage) }),

  // Never rejects for want of a wake lock: without the API the optional call yields undefined, and
  // a refused request ends as a warning.
  async freezeSystemScreensaver() {
    try {
      await (navigator.wakeLock as WakeLock | undefined)?.request('screen');
    } catch (error) {
      console.warn(`Wake Lock API request failed: ${String(error)}`);
    }
  },
  isSystemScreensaverFrozen: async () => ({ isFrozen: false }),

  cancelAlarmsByPrefix: async () => ({ cancelled: 0 }),
  hasExactAlarmPermission: async () => ({ granted: false }),
  hasFullScreenIntentPermission: async () => ({ granted: false }),
  isIgnoringBatteryOptimizations: async () => ({ ignored: true }),
  // The callback is not passed on, so each call warns and hands back a handle whose `remove` does
  // nothing.
  addListener: (event) => deafListener(event)
};

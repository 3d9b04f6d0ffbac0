import type { AlarmMethods } from './alarmMethods.ts';
import type { PluginWithEvents } from './listenToPlugin.ts';

export type PermissionState = 'granted' | 'denied' | 'prompt';

/** What the native side tells about the device. */
export interface DeviceInfo {
  deviceType: 'Mobile' | 'Tablet' | 'TV' | 'Watch' | 'Desktop';
  brand: string;
  manufacturer: string;
  model: string;
  androidVersion: string;
  sdkVersion: number;
  cpuArch: string;
  /** Bytes, as `totalStorage`. */
  totalMemory: number;
  totalStorage: number;
  isInstalledFromGooglePlay: boolean;
  isDisplayOverOtherAppsEnabled: boolean;
  isManageAllFilesSettingsOpenable: boolean;
  isVendingInstalled: boolean;
  isVendingEnabled: boolean;
  isGmsInstalled: boolean;
  isGmsEnabled: boolean;
  hasBrowser: boolean;
  hasFileManager: boolean;
  isSystemDateTimeSetAutomatically: boolean;
  /** Only a TV tells these. */
  screenWidthPx?: number;
  screenHeightPx?: number;
  isBluetoothEnabled?: boolean;
  isWifiEnabled?: boolean;
  isDefaultDreamsApp?: boolean;
}

export interface TvInput {
  id: string;
  label: string;
  /** Android's number for the kind of socket. */
  type: number;
}

interface EssentialsEvents {
  permissionChange: unknown;
  downloadProgress: { progress: number };
  keyboardVisibilityChange: { isVisible: boolean; keyboardHeight?: number };
  tvInputStateChange: unknown;
  wifiConnectionChange: unknown;
  bluetoothConnectionChange: { isConnected: boolean };
  defaultHomeAppChange: { packageName: string };
}

/**
 * The app's own plugin for everything around the web view. Every method rejects when the native side fails; the
 * message is then a string key.
 */
export interface EssentialsPlugin extends AlarmMethods, PluginWithEvents<EssentialsEvents> {
  checkPermissions(): Promise<{ accessCamera: PermissionState; storage: PermissionState }>;
  getPermissionStates(): Promise<{ postNotifications: PermissionState }>;
  /** Resolves once the user has answered. */
  requestPermissions(options: {
    permissions: ['accessCamera'] | ['storage'] | ['postNotifications'];
  }): Promise<{ postNotifications?: PermissionState }>;
  openSettings(): Promise<void>;
  openAndroidSettings(): Promise<void>;
  openAccessibilitySettings(): Promise<void>;
  openDateTimeSettings(): Promise<void>;
  openNetworkSettings(): Promise<void>;
  openDisplayOverOtherAppsSettings(): Promise<void>;
  openPackageUsageStatsSettings(): Promise<void>;
  openDeveloperSettings(): Promise<void>;
  openScreensaverSettings(): Promise<void>;
  /** `includeRealtime` names the parts to read afresh; the rest may come from the native side's memory. */
  getDeviceInfo(options: { includeRealtime: 'settings'[] }): Promise<{ deviceInfo: DeviceInfo }>;
  getSystemPulseData(): Promise<{ batteryHealth: string }>;
  sendToBackground(): Promise<void>;
  openAppOnGooglePlay(options: { appCode: string }): Promise<void>;
  openDeepLink(options: { uri: string }): Promise<void>;
  openPackageSettings(): Promise<void>;
  requestHomeRole(): Promise<void>;
  /** Cancelling rejects with a message that contains "no_file_selected". */
  pickFile(options: { types: string[]; readData: boolean }): Promise<{ data?: string; mimeType: string }>;
  openFile(options: { path: string }): Promise<void>;
  readClipboardText(): Promise<{ value: string }>;
  writeClipboardText(options: { text: string }): Promise<void>;
  uploadFile(options: { uri: string; url: string }): Promise<void>;
  cancelUpload(): Promise<void>;
  isUploadCancelled(): Promise<{ isCancelled: boolean }>;
  /** Raises "downloadProgress" while it runs. `base64` is a data address, given on request. */
  downloadFile(options: {
    url: string;
    fileName: string;
    useCache: boolean;
    returnBase64?: boolean;
  }): Promise<{ path: string; base64?: string }>;
  cancelDownload(): Promise<void>;
  isDownloadCancelled(): Promise<{ isCancelled: boolean }>;
  showDownloadsFolder(): Promise<void>;
  deleteFile(options: { uri: string }): Promise<void>;
  isBluetoothConnected(): Promise<{ isConnected: boolean }>;
  getInputs(): Promise<{ inputs: TvInput[] }>;
  launchInput(options: { id: string }): Promise<void>;
  isMouseConnected(): Promise<{ isConnected: boolean }>;
  setStorageItem(options: { key: string; value: string }): Promise<void>;
  getStorageItem(options: { key: string }): Promise<{ value: string | null }>;
  removeStorageItem(options: { key: string }): Promise<void>;
  clearStorage(): Promise<void>;
  getStorageKeys(): Promise<{ keys: string[] }>;
  freezeSystemScreensaver(): Promise<void>;
  unfreezeSystemScreensaver(): Promise<void>;
  isSystemScreensaverFrozen(): Promise<{ isFrozen: boolean }>;
  forceWebViewRerender(): Promise<void>;
  isIgnoringBatteryOptimizations(): Promise<{ ignored: boolean }>;
  requestIgnoreBatteryOptimizations(): Promise<void>;
}

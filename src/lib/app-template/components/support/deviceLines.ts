/*
 * Builds the label and value pairs that describe a browser or a device. Missing names become
 * "Unknown", while missing yes-or-no facts become an empty text.
 */
import { PUBLIC_WEB_VERSION } from '$app/env/public';
import { isInstallerEnabled } from '#lib/multi/utils/build.ts';
import { capitalizeFirst } from '#lib/multi/utils/text.ts';
import type { DeviceInfo } from '../../plugins/essentials.ts';

/** Values by the name of their label. */
type Lines = Record<string, string | number | undefined>;

const named = (value?: string) => capitalizeFirst(value || 'Unknown');
/**
 * Undefined and false stay apart: a fact nobody reported gives an empty text, a reported no gives
 * "False".
 */
const flag = (value?: boolean) => (value === undefined ? '' : value ? 'True' : 'False');
/**
 * Only `isInstalled` decides whether there is a text at all; with false and an undefined
 * `isEnabled` the result is "False (Disabled)".
 */
const service = (isInstalled?: boolean, isEnabled?: boolean) =>
  isInstalled === undefined ? '' : `${flag(isInstalled)} (${isEnabled ? 'Enabled' : 'Disabled'})`;

export const browserLines = (browserName?: string): Lines => ({
  system: named(browserName),
  device_type: 'Web',
  env_mode: 'PROD',
  web_version: PUBLIC_WEB_VERSION
});

/**
 * `info` may be null, and the lines are still built. Without the installer the last key is absent,
 * not empty, because spreading false adds nothing.
 */
export const deviceLines = (info: DeviceInfo | null, version: string, build?: string): Lines => ({
  system: named(info?.brand),
  device_type: named(info?.deviceType),
  env_mode: 'PROD',
  app_version: version,
  build_number: build,
  architecture: info?.cpuArch || 'Unknown',
  android_version: info?.androidVersion,
  sdk_version: info?.sdkVersion,
  has_google_play_store: service(info?.isVendingInstalled, info?.isVendingEnabled),
  has_google_play_services: service(info?.isGmsInstalled, info?.isGmsEnabled),
  has_browser: flag(info?.hasBrowser),
  has_file_manager: flag(info?.hasFileManager),
  is_system_date_time_set_automatically: flag(info?.isSystemDateTimeSetAutomatically),
  ...(isInstallerEnabled && { is_manage_all_files_settings_openable: flag(info?.isManageAllFilesSettingsOpenable) })
});

/*
 * Browser side of the app manager plugin: its methods reject as unimplemented, so a caller has to
 * handle the failure. Listening is the exception and succeeds without ever delivering an event.
 */
import type { AppManagerPlugin } from './appManagerPlugin.ts';
import { deafListener, failing } from './browserSide.ts';

export const AppManagerWeb: AppManagerPlugin = {
  ...failing('checkManageUnknownAppSourcesPermission', 'openManageUnknownAppSourcesSettings'),
  ...failing('checkManageAllFilesAccessPermission', 'openManageAllFilesAccessPermission', 'installAppFile'),
  // The rest of the plugin, which no screen uses.
  ...failing('checkPermissions', 'requestPermissions', 'isManageAllFilesSettingsOpenable', 'openSettings'),
  ...failing('uninstallApp', 'openApp', 'getInstalledApps', 'getAppIcons', 'pickAppFile', 'getAppMetadataFromUri'),
  ...failing('getQuickFileInfo', 'getAppHashes', 'findAppFiles', 'getFileNameFromContentUri', 'isDeepLinkAvailable'),
  ...failing('clearFileCache', 'clearAllFileCache', 'getMostUsedApps', 'createLeanbackShortcut'),
  // Only "log" prints a warning here; the callback is dropped for whichever event is asked for.
  addListener: (event) => deafListener(event, event === 'log')
};

import type { PluginWithEvents } from './listenToPlugin.ts';

/** The app's own plugin for installing app packages, and the permissions that go with it. */
export interface AppManagerPlugin extends PluginWithEvents<{ log: unknown }> {
  checkManageUnknownAppSourcesPermission(): Promise<{ isGranted: boolean }>;
  openManageUnknownAppSourcesSettings(): Promise<void>;
  checkManageAllFilesAccessPermission(): Promise<{ isGranted: boolean }>;
  /** Rejects when the device has no such page. */
  openManageAllFilesAccessPermission(): Promise<void>;
  /** When not installed, `message` is the installer's own text. */
  installAppFile(options: { uri: string; backupAppFile: boolean }): Promise<{ isInstalled: boolean; message?: string }>;
}

/*
 * Keeps one persisted list of permission items and derives from it the flags that the rest of the
 * app reads. checkPermissions asks the device and replaces the whole list; each item's onRequest
 * sends the user to the system's question or settings page and then runs that check again, so the
 * flags change only through the list. Access to all files has a detour for devices without such a
 * page: a dialog, whose closing triggers one more check.
 */
import { derived, get } from 'svelte/store';
import { persistedSyncStore } from '#lib/multi/reimplement/persistedStore.ts';
import { eventBus } from '#lib/multi/stores/eventBus.ts';
import { isInstallerEnabled } from '#lib/multi/utils/build.ts';
import { errorReporter } from '#lib/multi/utils/clientError.ts';
import { ActionGroup } from '#lib/multi/utils/constants.ts';
import { isNative } from '#lib/multi/utils/native.ts';
import { AppManager } from '../plugins/appManager.ts';
import { Essentials, type PermissionState } from '../plugins/essentials.ts';
import { isSdk29OrAbove } from './interface.ts';
import { deviceInfo, loadDeviceInfo } from './model.ts';

/** A permission with a button to grant it. Texts are string keys. */
export interface PermissionItem {
  /** Also the focus id of its button. */
  focusId: string;
  title: string;
  tooltipTitle: string;
  tooltipBody: string;
  subtitle?: string;
  description?: string;
  permissionState: PermissionState;
  /**
   * A hidden item stays in the list, so its granted flag still works, but it never counts as
   * missing.
   */
  isVisible: boolean;
  /** Asks for the permission and checks again. Missing after a restart, until the first check. */
  onRequest?: () => Promise<void>;
}

const clientError = errorReporter('src/lib/app-template/stores/permission');

/** Always the same five, in the same order. */
export const permissionItems = persistedSyncStore<PermissionItem[]>('native.permissionItems:v1', [], {
  like: [{ focusId: '' }]
});
/** Off once the device has turned out to have no such settings page. */
export const isAllFilesAccessSettingsAvailable = persistedSyncStore(
  'native.isAllFilesAccessSettingsAvailable:v1',
  true
);
/**
 * Set together with the flag above when the dialog about the absent settings page closes.
 */
export const isNewlyTriggeredAllFilesAccessCheck = persistedSyncStore(
  'native.isNewlyTriggeredAllFilesAccessCheck',
  false
);

/**
 * Both conditions count: a hidden item in state "prompt" is not missing, a visible one in state
 * "prompt" or "denied" is.
 */
const isMissing = ({ isVisible, permissionState }: PermissionItem) => isVisible && permissionState !== 'granted';

/**
 * False for an empty list, so nothing counts as incomplete before the first check has filled it.
 */
export const arePermissionsIncomplete = derived(permissionItems, (items) => items.some(isMissing));

/** False for a permission that has no item. */
const grantedFlag = (name: string) =>
  derived(permissionItems, (items) =>
    items.some(({ focusId, permissionState }) => focusId === `permission-${name}` && permissionState === 'granted')
  );

/**
 * Follows the last successful check, not the system itself: a grant made in the settings shows
 * here only after checkPermissions has run again.
 */
export const isInstallPackagesPermissionGranted = grantedFlag('install-packages');

/** @public */
export const isAccessCameraPermissionGranted = grantedFlag('access-camera'),
  isManageAllFilesPermissionGranted = grantedFlag('manage-all-files'),
  isStoragePermissionGranted = grantedFlag('storage'),
  isSystemAlertWindowPermissionGranted = grantedFlag('system-alert-window'),
  isPostNotificationsPermissionGranted = grantedFlag('post-notifications'),
  isBluetoothPermissionGranted = grantedFlag('bluetooth'),
  isKeepScreenOnPermissionGranted = grantedFlag('keep-screen-on');

/**
 * These must match the focus ids given in checkPermissions letter by letter; an id that matches no
 * item is silently ignored.
 */
const neededToInstall = ['permission-install-packages', 'permission-manage-all-files', 'permission-storage'];

/** @public */
export const areInstallPermissionsIncomplete = derived(permissionItems, (items) =>
  items.some((item) => neededToInstall.includes(item.focusId) && isMissing(item))
);

/**
 * What differs from item to item; createItem adds the other two fields.
 */
type Facts = Omit<PermissionItem, 'focusId' | 'onRequest'>;

/**
 * The name is the one used in the string keys, which can differ from the focus id:
 * "permission-manage-all-files" takes its tooltip from "manage_external_storage".
 */
const tooltipOf = (name: string) => ({
  tooltipTitle: `VELL.PERMISSIONS.${name}_tooltip_title`,
  tooltipBody: `VELL.PERMISSIONS.${name}_tooltip_body`
});

function createItem(focusId: string, facts: Facts, request: () => Promise<unknown>): PermissionItem {
  async function onRequest(): Promise<void> {
    try {
      await request();
      // Replaces the list, this item included. Whoever holds the old item keeps the state it was
      // built with, so items should be read from the store afresh.
      await checkPermissions();
    } catch (error) {
      // For example, "permission-storage" becomes "PERMISSION_STORAGE_ONREQUEST".
      const command = `${focusId.replaceAll('-', '_').toUpperCase()}_ONREQUEST`;
      const params = { permissionState: facts.permissionState };
      clientError(error, `${focusId}.onRequest`, command, { params, showErrorDialog: true });
    }
  }
  return { focusId, ...facts, onRequest };
}

/** Android asks only once: after a refusal, the way leads through the app's settings. */
const requestOrOpenSettings = (state: PermissionState, permissions: ['accessCamera'] | ['storage']) => () =>
  state === 'denied' ? Essentials.openSettings() : Essentials.requestPermissions({ permissions });

/** Some devices have no page for the access to all files; a dialog then says what to do. */
async function requestAllFilesAccess(): Promise<void> {
  // Only an explicit false skips the attempt. Without a device record, or when the record doesn't
  // tell, the page is tried.
  if (get(deviceInfo)?.isManageAllFilesSettingsOpenable !== false) {
    try {
      // The await matters: without it a rejection would pass by this catch and end in onRequest's
      // error dialog instead of the one below.
      return await AppManager.openManageAllFilesAccessPermission();
    } catch {
      const message = 'SHARED.ACTIONS.INSTALL.manage_all_files_open_failed';
      const command = 'PERMISSION_MANAGE_ALL_FILES_ONREQUEST';
      // Reported but not thrown, so control runs on to the event that opens the dialog.
      clientError(message, 'permission-manage-all-files.onRequest', command, {
        actionGroup: ActionGroup.USER_WARNINGS
      });
    }
  }
  eventBus.emit('controlDialogAllFilesAccessNotAvailable', {
    isOpen: true,
    closeCallback() {
      isAllFilesAccessSettingsAvailable.set(false);
      isNewlyTriggeredAllFilesAccessCheck.set(true);
      // The check in onRequest doesn't wait for the dialog, so it has usually run before this one.
      // Nobody awaits this call; checkPermissions catches its own errors.
      void checkPermissions();
    }
  });
}

/** Asks the device which permissions the app has. */
export async function checkPermissions(): Promise<void> {
  // In a browser the list is left as it is, which means empty unless something was stored.
  if (!isNative) return;
  try {
    // The three questions run side by side, and one failure discards all the answers. A build
    // without the installer doesn't ask the last two and goes on with null.
    const [{ accessCamera, storage }, installPackages, allFiles] = await Promise.all([
      Essentials.checkPermissions(),
      isInstallerEnabled ? AppManager.checkManageUnknownAppSourcesPermission() : null,
      isInstallerEnabled ? AppManager.checkManageAllFilesAccessPermission() : null
    ]);
    // These sources answer only yes or no, so "denied" can't come from here. A missing answer
    // counts as "prompt", as with null from a build without the installer.
    const stateOf = (isGranted?: boolean): PermissionState => (isGranted ? 'granted' : 'prompt');

    // One set for all five, so no derived flag sees a half-updated list. The overlay permission
    // isn't asked for above: its state comes from deviceInfo and is as fresh as the last
    // loadDeviceInfo.
    permissionItems.set([
      createItem(
        'permission-access-camera',
        {
          title: 'SHARED.COMMON.PERMISSION.access_camera',
          ...tooltipOf('access_camera'),
          permissionState: accessCamera,
          isVisible: false
        },
        requestOrOpenSettings(accessCamera, ['accessCamera'])
      ),
      createItem(
        'permission-manage-all-files',
        {
          title: 'SHARED.COMMON.PERMISSION.manage_all_files',
          ...tooltipOf('manage_external_storage'),
          permissionState: stateOf(allFiles?.isGranted),
          isVisible: false
        },
        requestAllFilesAccess
      ),
      createItem(
        'permission-storage',
        {
          title: 'SHARED.COMMON.PERMISSION.storage',
          ...tooltipOf('storage'),
          permissionState: storage,
          isVisible: false
        },
        requestOrOpenSettings(storage, ['storage'])
      ),
      createItem(
        'permission-install-packages',
        {
          title: 'SHARED.COMMON.PERMISSION.install_packages',
          ...tooltipOf('request_install_packages'),
          description: 'SHARED.COMMON.PERMISSION.install_packages_description',
          permissionState: stateOf(installPackages?.isGranted),
          isVisible: isInstallerEnabled
        },
        () => AppManager.openManageUnknownAppSourcesSettings()
      ),
      createItem(
        'permission-system-alert-window',
        {
          title: 'SHARED.COMMON.PERMISSION.display_over_other_apps',
          ...tooltipOf('system_alert_window'),
          subtitle: 'TOVIRA.TV.PERMISSIONS.system_alert_window_subtitle',
          description: 'TOVIRA.TV.PERMISSIONS.system_alert_window_description',
          permissionState: stateOf(get(deviceInfo)?.isDisplayOverOtherAppsEnabled),
          isVisible: get(isSdk29OrAbove)
        },
        () => Essentials.openDisplayOverOtherAppsSettings()
      )
    ]);
  } catch (error) {
    // The list was not touched, so the states of the last successful check remain in force.
    clientError(error, 'checkPermissions', 'CHECK_PERMISSIONS', { showErrorDialog: true });
  }
}

/**
 * Both steps catch their own errors, so a failed check doesn't keep the device record from being
 * read.
 */
export async function initializePermissionStore(): Promise<void> {
  await checkPermissions();
  await loadDeviceInfo(['settings']);
}

/*
 * Fetches the published package and hands it to the installer, while the exported stores tell how
 * far it is. Both entry points pass their own opening and closing steps to runUpdate, which holds
 * the lock, refreshes the permissions and then either downloads and installs or opens the system
 * settings. Failures are thrown up to it and shown there, except a cancelled installation.
 * Independently of that, a timestamp in localStorage remembers when an offer was dismissed.
 */
import { get, writable } from 'svelte/store';
import { eventBus } from '#lib/multi/stores/eventBus.ts';
import { addLoadingDialog, removeLoadingDialog } from '#lib/multi/stores/dialog.ts';
import { addressOf, isSideloadBuild } from '#lib/multi/utils/build.ts';
import { errorReporter, getErrorMessage } from '#lib/multi/utils/clientError.ts';
import { timeUnits } from '#lib/multi/utils/constants.ts';
import { delay } from '#lib/multi/utils/time.ts';
import { AppManager } from '../plugins/appManager.ts';
import { Essentials } from '../plugins/essentials.ts';
import { listenToPlugin } from '../plugins/listenToPlugin.ts';
import { mapInstallError } from '../utils/installErrors.ts';
import { loadDeviceInfo } from './model.ts';
import { checkPermissions, isInstallPackagesPermissionGranted } from './permission.ts';
import { initializeVersionStore, sideloadedAppVersion } from './sideloadedVersion.ts';

const clientError = errorReporter('src/lib/app-template/stores/appUpdate');

const dismissalKey = 'native_app_update_dismissed_timestamp';
const quietTime = 48 * timeUnits.HOUR;
const cancelled = 'CANCELLED';

/** Null while no update runs. */
export const updateStep = writable<'preparing' | 'downloading' | 'installing' | null>(null);
/** In percent. */
export const downloadProgress = writable(0);
export const isInstallingLastApk = writable(false);

export function rememberDismissal(): void {
  try {
    localStorage.setItem(dismissalKey, String(Date.now()));
  } catch (error) {
    console.warn('Failed to save update dismiss timestamp', error);
  }
}

export function isRecentlyDismissed(): boolean {
  try {
    // Without an entry, Number(null) is 0, so the age is the whole time since 1970, far beyond 48
    // hours, and the answer is false. Unreadable text gives NaN, which fails both comparisons.
    const age = Date.now() - Number(localStorage.getItem(dismissalKey));
    // A time in the future was written while the clock was wrong.
    return age >= 0 && age < quietTime;
  } catch {
    return false; // Storage is blocked, so none was written.
  }
}

/** What is installed must not be open to change on its way. */
function findPackageAddress(): string {
  const prefix = get(sideloadedAppVersion)?.downloadUrlPrefix;
  if (!prefix) throw new Error('SHARED.ACTIONS.CHECK_UPDATE.errror_failed_to_fetch');
  const url = new URL(`${addressOf(prefix)}.apk`);
  if (url.protocol === 'https:' || url.origin === location.origin) return url.href;
  throw new Error('SHARED.ACTIONS.INSTALL.verification_failed');
}

/** Returns the path of the file. */
async function downloadLatest(): Promise<string> {
  updateStep.set('downloading');
  downloadProgress.set(0);
  // Listens before the download starts, so that no early progress is missed; the finally block
  // ends it on success and failure alike.
  const stopListening = listenToPlugin(Essentials, 'downloadProgress', ({ progress }) =>
    downloadProgress.set(progress)
  );
  try {
    const fileName = `${Date.now()}_app_update.apk`;
    const { path } = await Essentials.downloadFile({ url: findPackageAddress(), fileName, useCache: true });
    if (!path) throw new Error('SHARED.ACTIONS.INSTALL.file_not_found');
    return path;
  } catch (error) {
    throw clientError(error, 'downloadLatest', 'DOWNLOAD_LATEST');
  } finally {
    stopListening();
  }
}

async function installLatest(uri: string): Promise<void> {
  updateStep.set('installing');
  try {
    const { isInstalled, message } = await AppManager.installAppFile({ uri, backupAppFile: false });
    // The call can also resolve without having installed; throwing sends that case through the
    // same mapping as a rejection.
    if (!isInstalled) throw new Error(message);
  } catch (error) {
    const text = getErrorMessage(error);
    // The marker must reach runUpdate unchanged, because it compares the whole message to stay
    // silent about a cancellation.
    throw clientError(text.includes('Aborted') ? cancelled : mapInstallError(text), 'installLatest', 'INSTALL_LATEST');
  }
}

let stopWaiting = () => {};

/** The system's settings lie over the app. Once somebody has granted it there, the offer stands again. */
function offerAgainOncePermitted(): void {
  // Drops the subscription of an earlier attempt; otherwise one grant would emit the event several
  // times.
  stopWaiting();
  // A Svelte store calls back at once, before the new unsubscribe function is assigned. That first
  // call must find the flag false, which is why runUpdate checks it beforehand.
  stopWaiting = isInstallPackagesPermissionGranted.subscribe((isGranted) => {
    if (!isGranted) return;
    stopWaiting();
    eventBus.emit('checkForUpdate');
  });
}

/** One update at a time. A failure shows after `end` has closed whatever showed the progress. */
async function runUpdate(begin: () => unknown, end: () => void): Promise<void> {
  // Nothing is awaited between this test and the next line, so two calls can't both pass. The one
  // turned away runs neither begin nor end.
  if (get(updateStep)) return;
  updateStep.set('preparing');
  try {
    await begin();
    await checkPermissions();
    if (get(isInstallPackagesPermissionGranted)) await installLatest(await downloadLatest());
    else await AppManager.openManageUnknownAppSourcesSettings();
  } catch (error) {
    if (getErrorMessage(error) === cancelled) return;
    // Not awaited: the finally block releases the lock and calls end first, and the dialog follows
    // 200 ms later.
    void delay(200).then(() => clientError(error, 'downloadLatest', 'DOWNLOAD_LATEST', { showErrorDialog: true }));
  } finally {
    updateStep.set(null);
    end();
    if (!get(isInstallPackagesPermissionGranted)) offerAgainOncePermitted();
  }
}

/** The update that was offered. */
export function handleUpdate({ isTv, onend }: { isTv: boolean; onend: () => void }): Promise<void> {
  return runUpdate(
    async () => {
      addLoadingDialog('app-update');
      if (!isTv) await loadDeviceInfo(['settings']);
    },
    () => {
      removeLoadingDialog('app-update');
      onend();
    }
  );
}

/** Installs the published package without a question, whatever its build number. */
export async function handleInstallLastApk(): Promise<void> {
  if (!isSideloadBuild) return;
  await runUpdate(
    async () => {
      isInstallingLastApk.set(true);
      // findPackageAddress takes the download address from this store and throws when it is empty.
      if (!get(sideloadedAppVersion)) await initializeVersionStore();
    },
    () => isInstallingLastApk.set(false)
  );
}

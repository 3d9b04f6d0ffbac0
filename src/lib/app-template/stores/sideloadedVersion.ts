import { get, writable } from 'svelte/store';
import { PUBLIC_APP_CODE } from '$app/env/public';
import { eventBus } from '#lib/multi/stores/eventBus.ts';
import { getStringBody } from '#lib/multi/stores/string.ts';
import { apiUrl } from '#lib/multi/utils/build.ts';
import { errorReporter } from '#lib/multi/utils/clientError.ts';
import { timeUnits } from '#lib/multi/utils/constants.ts';
import { formTimeout, http } from '#lib/multi/utils/http.ts';
import { isNative } from '#lib/multi/utils/native.ts';
import { delay } from '#lib/multi/utils/time.ts';
import { showConfirmation } from '../utils/toast.ts';
import { appInfo, loadAppInfo } from './model.ts';

/** The newest build for those who install the app outside a store. */
export interface SideloadedAppVersion {
  version: string;
  buildNumber: number;
  /** The package's address without ".apk". */
  downloadUrlPrefix: string;
  reviewTriggerSuccessCount?: number;
}

const clientError = errorReporter('src/lib/app-template/stores/version');

export const sideloadedAppVersion = writable<SideloadedAppVersion | null>(null);
export const isSideloadedAppVersionLoaded = writable(false);
export const isCheckingForUpdate = writable(false);

const failureText = 'SHARED.ACTIONS.CHECK_UPDATE.errror_failed_to_fetch';
const showToast = (fullKey: string) =>
  showConfirmation(getStringBody(fullKey), fullKey === failureText ? 'error' : 'success').catch(
    (error) => void clientError(error, 'showToast')
  );

/** Tells whether it worked; if not, the record stays as it was. */
export async function loadSideloadedAppVersion(showsFailure = false): Promise<boolean> {
  try {
    const address = `${apiUrl}/api/multi/get-sideloaded-app-version`;
    const { data } = await http<SideloadedAppVersion>(
      'GET',
      address,
      { code: PUBLIC_APP_CODE },
      showsFailure ? formTimeout : undefined
    );
    if (!data || !(Number(data.buildNumber) > 0)) throw new Error('The answer names no version.');
    sideloadedAppVersion.set(data);
    isSideloadedAppVersionLoaded.set(true);
    return true;
  } catch (error) {
    if (showsFailure) await showToast(failureText);
    clientError(error, 'loadSideloadedAppVersion');
    return false;
  }
}

export async function initializeVersionStore(): Promise<void> {
  await loadSideloadedAppVersion();
}

/**
 * Every "Check for updates": a toast says that it failed or that nothing is new, else `WrapperNativeAppUpdate` offers the
 * update. `beforeOffer` lets a menu close first. One check runs at a time, and it never throws.
 */
export async function handleCheckForUpdate({ beforeOffer }: { beforeOffer?: () => void } = {}): Promise<void> {
  if (get(isCheckingForUpdate)) return;
  isCheckingForUpdate.set(true);
  try {
    if (!(await loadSideloadedAppVersion(true))) return;
    if (!get(appInfo)) await loadAppInfo();
    // A browser has no build of its own: it runs whatever was published last.
    const installed = isNative ? Number(get(appInfo)?.build) : Infinity;
    // Nothing to compare with: neither "latest" nor an offer would be true.
    if (Number.isNaN(installed)) return await showToast(failureText);
    if (installed >= Number(get(sideloadedAppVersion)?.buildNumber)) {
      await delay(timeUnits.SECOND);
      await showToast('SHARED.DIALOGS.NEW_VERSION.toast_up_to_date');
    } else {
      beforeOffer?.();
      await delay(500);
      eventBus.emit('checkForUpdate');
    }
  } catch (error) {
    clientError(error, 'handleCheckForUpdate');
  } finally {
    isCheckingForUpdate.set(false);
  }
}

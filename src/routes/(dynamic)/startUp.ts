import { get } from 'svelte/store';
import { setActivationExtraFieldsProvider } from '#lib/app-template/stores/activation.ts';
import { isTvDevice } from '#lib/app-template/stores/model.ts';
import { applyNativeTheme } from '#lib/app-template/stores/nativeTheme.ts';
import { syncLagCookie } from '#lib/multi/stores/config.ts';
import { inStartTime, removeBootLoader } from '#lib/multi/utils/boot.ts';
import { errorReporter } from '#lib/multi/utils/clientError.ts';
import { isNative } from '#lib/multi/utils/native.ts';
import { delay } from '#lib/multi/utils/time.ts';
import { forwardTo } from '#navigation/navigationGate.ts';
import {
  clearNativeAlarmSession,
  initNativeAlarms,
  retryAlarmPermissions
} from '#components/alerts/native/nativeAlarms.ts';
import { paths } from '#navigation/paths.ts';
import { initAnalytics } from '#stores/services/analytics.ts';
import { isLoggedIn } from '#stores/records/declarations.ts';
import { relayAuthTokenToNative } from '#stores/alerts/nativeToken.ts';
import { registerFcmToken } from '#stores/alerts/pushToken.ts';
import { getLinkedProfileIds } from '#stores/links/profileLinks.ts';
import { handIn } from '#stores/services/handedIn.ts';
import { initializeStores } from '#stores/index.ts';
import { startOfflineQueueSync } from '#stores/alerts/offlineResponseQueue.ts';
import { registerDeviceViaCloudFunction } from '#stores/devices/ownDevice.ts';

const clientError = errorReporter('(dynamic)/+layout');

handIn({ registerFcmToken, clearNativeAlarmSession, relayAuthTokenToNative });
// With the module, because the first report is made before the start itself.
setActivationExtraFieldsProvider(() => ({ profileUUIDs: getLinkedProfileIds() }));

/** Permissions may have been granted meanwhile, and the system bars coloured by another app. */
function handleVisibility(): void {
  if (document.visibilityState !== 'visible') return;
  void retryAlarmPermissions();
  applyNativeTheme().catch(() => {}); // A device that refuses keeps its bars as they are.
}

/** Where the start leads; undefined to stay. */
function findFirstPage(): string | undefined {
  if (isNative && get(isTvDevice)) return paths.tv;
  if (location.pathname !== paths.start) return;
  if (get(isLoggedIn)) return paths.dashboard;
  if (isNative) return paths.members;
}

/**
 * The start of the app on phones, tablets and in browsers. Whatever fails on the way, the loader goes and the page can
 * be used; only a TV keeps it for its own layout. Returns what stops the things that go on running.
 */
export function startUp(onReady: () => void): () => void {
  const stops = [syncLagCookie()];
  let isStopped = false;
  let isForwarded = false;

  async function prepare(): Promise<void> {
    await inStartTime(initializeStores());
    if (isStopped) return;
    void registerDeviceViaCloudFunction();
    void initAnalytics();
    void registerFcmToken();
    initNativeAlarms();
    stops.push(startOfflineQueueSync());
    if (isNative) {
      document.addEventListener('visibilitychange', handleVisibility);
      stops.push(() => document.removeEventListener('visibilitychange', handleVisibility));
    }
    const firstPage = findFirstPage();
    isForwarded = !!firstPage;
    if (firstPage) forwardTo(firstPage);
  }

  async function run(): Promise<void> {
    await prepare().catch((error) => clientError(error, 'onMount', 'INITIALIZE_APP'));
    if (isNative && get(isTvDevice)) return;
    // A browser that has stayed on its page has drawn it long ago.
    if (isNative || isForwarded) await delay(isNative ? 500 : 200);
    await removeBootLoader();
    await delay(200);
    if (!isStopped) onReady();
  }

  void run();
  return () => {
    isStopped = true;
    for (const stop of stops) stop();
  };
}

import { on } from 'svelte/events';
import { get } from 'svelte/store';
import { goto } from '$app/navigation';
import { initNativeAlarms, retryAlarmPermissions } from '#components/alerts/native/nativeAlarms.ts';
import { ToviraAlerts } from '#lib/app-template/plugins/toviraAlerts.ts';
import { setActivationExtraFieldsProvider } from '#lib/app-template/stores/activation.ts';
import { resetInterface } from '#lib/app-template/stores/model.ts';
import { addBuiltInTexts } from '#lib/multi/texts/builtInTexts.ts';
import { tvTexts } from '#lib/multi/texts/tvTexts.ts';
import { awaitBootStep, longestLoader, removeBootLoader } from '#lib/multi/utils/boot.ts';
import { errorReporter } from '#lib/multi/utils/clientError.ts';
import { timeUnits } from '#lib/multi/utils/constants.ts';
import { isNative } from '#lib/multi/utils/native.ts';
import { delay } from '#lib/multi/utils/time.ts';
import { isPageVisible } from '#lib/multi/utils/visibility.ts';
import { paths, tvDashboardPath } from '#navigation/paths.ts';
import { registerFcmToken } from '#stores/alerts/pushToken.ts';
import { checkInPeriod } from '#stores/devices/ownDevice.ts';
import { onReconnect } from '#stores/services/network.ts';
import { initializeStores } from './stores/index.ts';
import {
  getTvDeviceId,
  linkedSeniorIds,
  linkedSeniors,
  sendTvHeartbeat,
  signInTvAnonymously,
  startDeviceListener,
  TV_ACTIVATE_URL,
  TV_RESPOND_URL,
  verifyDeviceOnLoad
} from './stores/tvDevice.ts';

addBuiltInTexts(tvTexts);

const source = '[TV +layout]';
const clientError = errorReporter('src/tovira/routes/tv/+layout');
const pauseBetweenSignIns = 30 * timeUnits.SECOND;

function awaitNextChance(): Promise<void> {
  let stop = () => {};
  const online = new Promise<void>((resolve) => (stop = on(window, 'online', () => resolve())));
  return Promise.race([online, delay(pauseBetweenSignIns)]).finally(stop);
}

/** A TV is often up before its network, and nobody is there to start it again. */
async function signIn(signal: AbortSignal): Promise<void> {
  while (!signal.aborted) {
    try {
      await signInTvAnonymously();
      return void getTvDeviceId();
    } catch (error) {
      console.error(`${source} Anonymous auth failed — cannot proceed with Firestore operations:`, error);
      await awaitNextChance();
    }
  }
}

async function setTvMode(): Promise<void> {
  try {
    await ToviraAlerts.setTvMode({ isTv: true, respondUrl: TV_RESPOND_URL, activateUrl: TV_ACTIVATE_URL });
  } catch (error) {
    console.error(`${source} Failed to set TV mode:`, error);
  }
}

async function openFirstSenior(): Promise<void> {
  const [first] = get(linkedSeniors);
  if (!first || location.pathname !== paths.tv) return;
  console.log(`${source} Auto-redirecting to first linked senior: ${first.id}`);
  await goto(tvDashboardPath(first.id), { replace: true });
}

/** What runs for as long as the TV is on. Returns what stops it. */
function startServices(): () => void {
  const stopListening = startDeviceListener();
  void verifyDeviceOnLoad();
  void registerFcmToken();
  console.log(`${source} Calling initNativeAlarms...`);
  void initNativeAlarms().then(() => console.log(`${source} initNativeAlarms completed.`));

  // Caregivers see a device as offline that hasn't been heard of for 40 minutes.
  const heartbeat = setInterval(sendTvHeartbeat, checkInPeriod);
  const stopCatchingUp = onReconnect(() => {
    void sendTvHeartbeat();
    void verifyDeviceOnLoad();
    void registerFcmToken();
  });
  const stopWatching = on(document, 'visibilitychange', () => isPageVisible() && void retryAlarmPermissions());
  return () => {
    stopListening();
    clearInterval(heartbeat);
    stopCatchingUp();
    stopWatching();
  };
}

interface Milestones {
  /** The wizard or the frame may be drawn. */
  onReady(): void;
  /** The start is over, whether it succeeded or not. */
  onEnd(): void;
}

/** The start of the TV. Returns what stops the things that go on running. */
export function startUp({ onReady, onEnd }: Milestones): () => void {
  const life = new AbortController();
  setActivationExtraFieldsProvider(() => ({ profileUUIDs: get(linkedSeniorIds) }));

  async function run(): Promise<void> {
    if (isNative) await resetInterface();
    await signIn(life.signal);
    if (isNative) await setTvMode();
    await Promise.race([initializeStores(), delay(longestLoader)]);
    await openFirstSenior();
    if (life.signal.aborted) return;
    life.signal.addEventListener('abort', startServices());
    await awaitBootStep();
    onReady();
    await delay(500);
    await removeBootLoader();
    await delay(200);
  }

  void run()
    .catch((error) => clientError(error, 'onMount', 'INITIALIZE_APP'))
    .finally(onEnd);
  return () => life.abort();
}

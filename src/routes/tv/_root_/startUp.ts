import { on } from 'svelte/events';
import { get } from 'svelte/store';
import { goto } from '$app/navigation';
import { initNativeAlarms, retryAlarmPermissions } from '#components/alerts/native/nativeAlarms.ts';
import { scheduleIdentitySync } from '#components/alerts/native/nativeIdentity.ts';
import { ToviraAlerts } from '#lib/app-template/plugins/toviraAlerts.ts';
import { setActivationExtraFieldsProvider } from '#lib/app-template/stores/activation.ts';
import { resetInterface } from '#lib/app-template/stores/model.ts';
import { addBuiltInTexts } from '#lib/multi/texts/builtInTexts.ts';
import { tvTexts } from '#lib/multi/texts/tvTexts.ts';
import { awaitNextChance } from '#lib/multi/utils/awaitNextChance.ts';
import { awaitBootStep, inStartTime, removeBootLoader } from '#lib/multi/utils/boot.ts';
import { errorReporter } from '#lib/multi/utils/clientError.ts';
import { timeUnits } from '#lib/multi/utils/constants.ts';
import { isNative } from '#lib/multi/utils/native.ts';
import { delay } from '#lib/multi/utils/time.ts';
import { isPageVisible } from '#lib/multi/utils/visibility.ts';
import { paths, tvDashboardPath } from '#navigation/paths.ts';
import { flushNativeResponseQueue } from '#stores/alerts/nativeAnswers.ts';
import { registerFcmToken } from '#stores/alerts/pushToken.ts';
import { checkInPeriod } from '#stores/devices/ownDevice.ts';
import { anonUid } from '#stores/records/declarations.ts';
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

/** A TV is often up before its network, and nobody is there to start it again. */
async function signIn(signal: AbortSignal): Promise<void> {
  while (!signal.aborted) {
    try {
      await signInTvAnonymously();
      return void getTvDeviceId();
    } catch (error) {
      console.error(`${source} Anonymous auth failed — cannot proceed with Firestore operations:`, error);
      await awaitNextChance(pauseBetweenSignIns);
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

/** The alarms need the TV's id and no sign-in. Returns what stops looking after them. */
function startAlarms(): () => void {
  console.log(`${source} Calling initNativeAlarms...`);
  initNativeAlarms();
  console.log(`${source} initNativeAlarms completed.`);
  // The plugin doesn't tell when it keeps an answer that it could not send, and a TV is seldom started anew.
  const collecting = setInterval(() => isNative && void flushNativeResponseQueue(), timeUnits.MINUTE);
  const stopWatching = on(document, 'visibilitychange', () => isPageVisible() && void retryAlarmPermissions());
  return () => {
    clearInterval(collecting);
    stopWatching();
  };
}

/** Keeps the TV's record for as long as it is on. Returns what stops that. */
function startRecord(): () => void {
  const stopListening = startDeviceListener();
  void verifyDeviceOnLoad();
  void registerFcmToken();

  function checkIn(): void {
    void sendTvHeartbeat();
    void verifyDeviceOnLoad();
    void registerFcmToken();
  }
  // Caregivers see a device as offline that hasn't been heard of for 40 minutes.
  const heartbeat = setInterval(checkIn, checkInPeriod);
  const stopCatchingUp = onReconnect(checkIn);
  return () => {
    stopListening();
    clearInterval(heartbeat);
    stopCatchingUp();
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

  function keepRunning(start: () => () => void): void {
    if (!life.signal.aborted) life.signal.addEventListener('abort', start());
  }

  async function run(): Promise<void> {
    if (isNative) await inStartTime(resetInterface());
    const formerId = get(anonUid);
    const signingIn = signIn(life.signal);
    // On a silent line the sign-in takes up to a minute. A TV that knows who it is goes ahead meanwhile.
    await (formerId ? inStartTime(signingIn) : signingIn);
    if (isNative) await inStartTime(setTvMode());
    await inStartTime(initializeStores());
    await openFirstSenior();
    keepRunning(startAlarms);
    void signingIn.then(() => {
      keepRunning(startRecord);
      if (isNative && formerId && formerId !== get(anonUid)) scheduleIdentitySync();
    });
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

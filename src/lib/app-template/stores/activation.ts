/*
 * Sends usage reports about this device or browser to the server. A regular report builds a
 * record, posts it, posts a description of it as an action, and only then stores its start time,
 * which limits how soon the next one may run. Registrations and sign-ins post a tagged record of
 * their own, outside that limit. The shared `running` promise keeps regular reports from
 * overlapping.
 */
import { get } from 'svelte/store';
import { PUBLIC_APP_CODE, PUBLIC_WEB_VERSION } from '$app/env/public';
import { persistedSyncStore } from '#lib/multi/reimplement/persistedStore.ts';
import { isOffline } from '#lib/multi/stores/config.ts';
import { apiUrl } from '#lib/multi/utils/build.ts';
import { errorReporter } from '#lib/multi/utils/clientError.ts';
import { ActionGroup, timeUnits } from '#lib/multi/utils/constants.ts';
import { http } from '#lib/multi/utils/http.ts';
import { isNative } from '#lib/multi/utils/native.ts';
import { delay } from '#lib/multi/utils/time.ts';
import { getBrowserInfo, type BrowserInfo } from './browser.ts';
import { appInfo, loadAppInfo, waitForDeviceId, waitForDeviceInfo } from './model.ts';
import { currentAppVersion } from './version.ts';
import { getLocalFormattedDeviceId, getVisitorId } from './visitor.ts';

type ExtraFields = Record<string, unknown>;

const clientError = errorReporter('src/lib/app-template/stores/activation');

/** When the last complete report began. */
const lastRun = persistedSyncStore('activation_store_last_run', 0);

let provideExtraFields: () => unknown = () => undefined;

/** What the app above this layer adds to every report. A later provider replaces an earlier one. */
export function setActivationExtraFieldsProvider(provider: () => ExtraFields | Promise<ExtraFields>): void {
  provideExtraFields = provider;
}

async function readExtraFields(): Promise<ExtraFields> {
  try {
    // Awaiting inside the try covers a provider that throws as well as one whose promise rejects.
    const fields = await provideExtraFields();
    // The null check is needed because `typeof null` is "object" too; anything else that is no
    // object counts as no fields.
    return typeof fields === 'object' && fields !== null ? { ...fields } : {};
  } catch {
    return {}; // The report counts devices; without the extra fields it still does.
  }
}

/**
 * Rounds to two decimals: 4,000,000,000 bytes are 3.725 units of 1024 ** 3 and become 3.73. A
 * missing size becomes 0.
 */
const toGigabytes = (bytes = 0) => Math.round((bytes / 1024 ** 3) * 100) / 100;

/**
 * Uses the same keys as `nativeFields`, so both kinds of record have one shape.
 */
const browserFields = (browser: BrowserInfo | null) => ({
  appType: 'WEB',
  deviceUID: getVisitorId(),
  backupDeviceUID: getVisitorId(),
  androidId: '',
  ver: `${browser?.name?.toUpperCase() ?? '???'}:  ${browser?.version ?? '???'}`,
  api: '0',
  cpu: 'NONE',
  ram: 0,
  storage: 0,
  binType: 'web',
  isInstalledFromGooglePlay: false,
  deviceInfo: null,
  appVersionName: PUBLIC_WEB_VERSION,
  appBuildNumber: 0
});

async function nativeFields() {
  const [deviceId, info] = await Promise.all([waitForDeviceId(), waitForDeviceInfo(), get(appInfo) ?? loadAppInfo()]);
  // Read after the wait because `loadAppInfo` may only just have filled the store; its own result
  // is not used.
  const app = get(appInfo);
  return {
    appType: info?.deviceType,
    deviceUID: deviceId,
    backupDeviceUID: getVisitorId(),
    androidId: deviceId,
    ver: info?.androidVersion,
    api: info?.sdkVersion ?? '???',
    cpu: (info?.cpuArch ?? 'UNKNOWN').replace('armeabi_v7a', 'armeabi-v7a').replace('arm64_v8a', 'arm64-v8a'),
    ram: toGigabytes(info?.totalMemory),
    storage: toGigabytes(info?.totalStorage),
    binType: info?.isInstalledFromGooglePlay ? 'googleplay' : 'sideload',
    isInstalledFromGooglePlay: info?.isInstalledFromGooglePlay,
    deviceInfo: info,
    appVersionName: app?.version ?? '',
    appBuildNumber: app?.build ?? 0
  };
}

async function createRecord(ownFields: ExtraFields = {}) {
  const browser = getBrowserInfo();
  const device = isNative ? await nativeFields() : browserFields(browser);
  // Later spreads win: own fields replace what the device says, and the provider's extra fields
  // replace both.
  return { appCode: PUBLIC_APP_CODE, ...device, browserInfo: browser, ...ownFields, ...(await readExtraFields()) };
}

/**
 * Makes up to three attempts, pausing one second after the first failure and two after the second;
 * the third failure goes to the caller.
 */
async function postWithRetries(path: string, body: ExtraFields): Promise<void> {
  for (let attempt = 1; ; attempt++) {
    // Stands outside the try, so going offline ends the loop at once instead of using up another
    // attempt.
    if (isOffline()) throw new Error('Device went offline during activation retry.');
    try {
      await http('POST', `${apiUrl}/api/multi/${path}`, body);
      return;
    } catch (error) {
      if (attempt === 3) throw error;
      await delay(attempt * timeUnits.SECOND);
    }
  }
}

/**
 * Days are compared in local time. After a report at 23:50 the next is due at 00:10, but after one
 * at 10:00 not before 11:00.
 */
function isDue(now: number): boolean {
  const last = get(lastRun);
  const isSameDay = new Date(last).toDateString() === new Date(now).toDateString();
  return !isSameDay || now - last >= timeUnits.HOUR;
}

async function report(): Promise<void> {
  const startedAt = Date.now();
  if (isOffline() || !isDue(startedAt)) return;
  try {
    const record = await createRecord();
    await postWithRetries('activation-static', record);
    const description = {
      appCode: PUBLIC_APP_CODE,
      appVersion: isNative ? get(currentAppVersion) : PUBLIC_WEB_VERSION,
      deviceInfo: record.deviceInfo,
      browserInfo: record.browserInfo,
      datetime: new Date().toLocaleString()
    };
    await postWithRetries('send-action', {
      visitorId: await getLocalFormattedDeviceId(),
      group: ActionGroup.STATISTICS,
      command: 'ACTIVATE_DEVICE',
      value: `Successfully activated ${isNative ? 'native' : 'web'} device.`,
      description: encodeURIComponent(JSON.stringify(description, null, 2))
    });
    // Set only after both posts succeeded, so a failure in either leaves the device due and the
    // next call sends both again.
    lastRun.set(startedAt);
  } catch (error) {
    clientError(error, 'initializeActivationStore', 'INITIALIZE_ACTIVATION_STORE');
  }
}

let running: Promise<void> | undefined;

/** Counts this device, at most once an hour and again on a new day. */
export function initializeActivationStore(): Promise<void> {
  // Calls made during a report share its promise. It is cleared on success and failure alike, or
  // no later report could start.
  return (running ??= report().finally(() => (running = undefined)));
}

/** Reports again after a change that the statistics should show, such as a sign-in. */
export function resendActivationStatistics(): void {
  // Waits first, because a report that is still running would write `lastRun` again after the
  // reset, and starting now would only return that same report.
  void (running ?? Promise.resolve()).then(() => {
    lastRun.reset();
    return initializeActivationStore();
  });
}

interface TaggedReport {
  tag: 'register' | 'login';
  /** In place of what the device says about itself. */
  overrides?: { appType?: string; deviceUID?: string };
}

/** Reports that somebody registered or signed in. */
export async function sendActivationStatistics({ tag, overrides }: TaggedReport): Promise<void> {
  if (isOffline()) return;
  try {
    // In a browser the empty text replaces the "NONE" of `browserFields`; a native record keeps
    // its real processor type.
    const cpu = isNative ? {} : { cpu: '' };
    const isNew = tag === 'register' ? 1 : 0;
    // Neither reads nor sets `lastRun`, so a sign-in minutes after a regular report is still sent
    // and does not delay the next one.
    await postWithRetries('activation-static', await createRecord({ ...cpu, ...overrides, isNew, tag }));
  } catch {
    // Statistics only: nothing that the user or the app relies on is lost.
  }
}

import { get, type Writable } from 'svelte/store';
import { PUBLIC_EXPORT_VIEW_LEVEL } from '$app/env/public';
import { persistedSyncStore, type PersistedAsyncStore } from '../reimplement/persistedStore.ts';
import { addBuiltInTexts } from '../texts/builtInTexts.ts';
import { dialogTexts } from '../texts/dialogTexts.ts';
import { pluginErrorsTexts } from '../texts/pluginErrorsTexts.ts';
import type { ListRecord, StringRecord } from '../texts/records.ts';
import { awaitNextChance } from '../utils/awaitNextChance.ts';
import { logBootStep } from '../utils/boot.ts';
import { flavorKeyNamespace, languageApiUrl } from '../utils/build.ts';
import { errorReporter } from '../utils/clientError.ts';
import { timeUnits } from '../utils/constants.ts';
import { http } from '../utils/http.ts';
import { pickLike } from '../utils/plainData.ts';
import { delay } from '../utils/time.ts';
import * as config from './config.ts';
import { isInitializingLists, listItems, usableItems } from './list.ts';
import { areTextsAtHand, isInitializingStrings, stringItems, usableStrings } from './string.ts';

[dialogTexts, pluginErrorsTexts].forEach(addBuiltInTexts);

/** Nobody waits longer for texts at start: medicine reminders are set up only afterwards. */
const longestStart = 10 * timeUnits.SECOND;

const clientError = errorReporter('src/lib/multi/stores/language');

/** Fails when the answer is not like what was asked for. */
async function request<Data>(
  like: unknown,
  path: string,
  parameters?: Record<string, unknown>,
  standIn?: Data
): Promise<Data> {
  const { data = standIn } = await http<Data>('GET', `${languageApiUrl}/api/multi/${path}`, parameters);
  const usable = pickLike(like, data);
  if (usable === undefined) throw new Error('No data returned from server.');
  return usable;
}

interface Collection<Item> {
  /** Part of the storage keys. */
  name: 'string' | 'list';
  items: PersistedAsyncStore<Item[]>;
  isInitializing: Writable<boolean>;
  publishedVersion: () => string;
  request: (lag: string, lastTimestamp: string) => Promise<Item[]>;
  /** What makes two records the same one. */
  identify: (item: Item) => unknown;
}

/**
 * Returns the function that brings a collection up to date: with what changed on the service since, or in full, which
 * `forceReset` can ask for. It tells whether the service has answered. While it runs, a second call returns at once.
 */
function createSynchronisation<Item extends { timestampId: string }>(collection: Collection<Item>) {
  const { name, items, isInitializing, publishedVersion, identify } = collection;
  const functionName = name === 'string' ? 'initializeString' : 'initializeList';
  const key = (field: string) => `multi.${name}.${field}:v1`;
  const lastSyncedVersion = persistedSyncStore(key('lastSyncedVersion'), '0');
  const lastSyncedFlavor = persistedSyncStore(key('lastSyncedExportViewLevel'), PUBLIC_EXPORT_VIEW_LEVEL);
  const lastUpdate = persistedSyncStore(key('lastUpdate'), { lag: 'US', timestamp: '0' });

  const describe = (lag: string, version: string, flavor: string) => [lag, version, flavor].join(' ');
  // What this page holds. Another tab may have moved on, and its marks in the storage say nothing about this page.
  let held = describe(get(lastUpdate).lag, get(lastSyncedVersion), get(lastSyncedFlavor));

  const newest = () => get(items).reduce((time, { timestampId }) => (timestampId > time ? timestampId : time), '0');

  function merge(received: Item[]): Item[] {
    const all = [...get(items), ...received].filter(identify);
    return [...new Map(all.map((item) => [identify(item), item])).values()];
  }

  async function synchronise(forceReset: boolean): Promise<void> {
    const lag = config.verifyLag();
    const version = publishedVersion();
    const wanted = describe(lag, version, PUBLIC_EXPORT_VIEW_LEVEL);
    const isFull = forceReset || held !== wanted || !get(items).length;
    const received = await collection.request(lag, isFull ? '0' : newest());
    // Nothing at all is no language, and what the user has left meanwhile is none to keep.
    if (!received.length || lag !== config.verifyLag()) return;

    items.set(isFull ? received : merge(received));
    held = wanted;
    // Marks without records would ask for changes only, for ever.
    if (!(await items.save())) return;
    lastSyncedVersion.set(version);
    lastSyncedFlavor.set(PUBLIC_EXPORT_VIEW_LEVEL);
    lastUpdate.set({ lag, timestamp: newest() });
  }

  return async ({ forceReset = false } = {}): Promise<boolean> => {
    if (get(isInitializing)) return false;
    isInitializing.set(true);
    try {
      await items.loaded;
      if (config.isOffline()) return false;
      await synchronise(forceReset);
      return true;
    } catch (error) {
      const params = { lag: get(config.lag), lastUpdate: get(lastUpdate), lastSyncedVersion: get(lastSyncedVersion) };
      const command = `INITIALIZE_${name.toUpperCase()}`;
      clientError(error, functionName, command, { params, shouldSendLog: !isUnanswered });
      return false;
    } finally {
      isInitializing.set(false);
      config.announceLanguageChange();
    }
  };
}

export const initializeString = createSynchronisation<StringRecord>({
  name: 'string',
  items: stringItems,
  isInitializing: isInitializingStrings,
  publishedVersion: () => get(config.lagVersions).stringStableVersion,
  request: (lag, lastTimestamp) =>
    request(usableStrings, 'get-strings', { lag, keymask: flavorKeyNamespace, lastTimestamp }),
  identify: (record) => record.fullKey
});

export const initializeList = createSynchronisation<ListRecord>({
  name: 'list',
  items: listItems,
  isInitializing: isInitializingLists,
  publishedVersion: () => get(config.lagVersions).listStableVersion,
  request: (lag, lastTimestamp) => request(usableItems, 'get-lists', { lag, listKey: '', lastTimestamp }, []),
  identify: (record) => record.id
});

let reload: Promise<void> | undefined;
/** The language whose texts this page asked for last. */
let askedFor = '';
/** The service has failed to answer, and is asked again. Only its first failure is sent as a report. */
let isUnanswered = false;

/** Lists and texts in the language chosen last, also when it is chosen while an earlier one still loads. */
export function reloadLanguage(): Promise<void> {
  return (reload ??= (async () => {
    config.isReloadingLanguage.set(true);
    try {
      let loaded: string;
      do {
        loaded = askedFor = config.verifyLag();
        const answers = [await initializeList(), await initializeString()];
        isUnanswered = answers.includes(false);
      } while (loaded !== config.verifyLag());
    } finally {
      config.isReloadingLanguage.set(false);
      reload = undefined;
    }
    if (isUnanswered) void awaitAnswer();
  })());
}

const shortestPause = 10 * timeUnits.SECOND;
const longestPause = 10 * timeUnits.MINUTE;

let isWaiting = false;

/** Sees to it that the language still comes: a TV is seldom started anew. */
async function awaitAnswer(): Promise<void> {
  if (isWaiting) return;
  isWaiting = true;
  for (let pause = shortestPause; isUnanswered; pause = Math.min(2 * pause, longestPause)) {
    await awaitNextChance(pause);
    // The smallest question goes first: while texts load, no other language can be chosen.
    if (isUnanswered && (await loadLagVersions())) await reloadLanguage();
  }
  isWaiting = false;
}

/** Loads the chosen language unless that has been done. */
export async function followLanguage(): Promise<void> {
  if (config.verifyLag() !== askedFor) await reloadLanguage();
}

interface Suggestion {
  languageCode: string;
  ip?: string;
  countryCode?: string;
  metadata?: { country?: string; regionName?: string; city?: string };
  isUsDateFormat?: boolean;
  temperatureUnit?: 'celsius' | 'fahrenheit';
}

/** Asks once per installation for the visitor's language and country. */
async function loadSuggestedLanguage(): Promise<void> {
  if (get(config.gotSuggestedLag) || config.isOffline()) return;
  logBootStep('Detecting language');
  const languageBefore = get(config.lag);
  try {
    const found = await request<Suggestion>({ languageCode: '' }, 'get-suggested-language-v2');
    // Who has picked a language knows better: while the answer was on its way, or at a start to which none came.
    if (languageBefore === 'US' && get(config.lag) === 'US') config.lag.set(found.languageCode);
    config.suggestedLag.set(found.languageCode);
    config.gotSuggestedLag.set(true);
    config.detectedIp.set(found.ip ?? '');
    config.detectedCountryCode.set(found.countryCode ?? get(config.detectedCountryCode));
    config.detectedCountry.set(found.metadata?.country ?? '');
    config.detectedRegionName.set(found.metadata?.regionName ?? '');
    config.detectedCity.set(found.metadata?.city ?? '');
    config.detectedIsUsDateFormat.set(found.isUsDateFormat ?? get(config.detectedIsUsDateFormat));
    config.detectedTemperatureUnit.set(found.temperatureUnit ?? get(config.detectedTemperatureUnit));
  } catch (error) {
    clientError(error, 'loadSuggestedLanguage', 'LOAD_SUGGESTED_LANGUAGE');
  }
}

/** Tells whether the service has answered. */
async function loadLagVersions(): Promise<boolean> {
  if (config.isOffline()) return false;
  try {
    config.lagVersions.set(await request(config.unknownVersions, 'get-lag-versions'));
    return true;
  } catch (error) {
    clientError(error, 'loadLagVersions', 'LOAD_LAG_VERSIONS', { shouldSendLog: !isUnanswered });
    return false;
  }
}

/** One list in the service's own form; null when it can't be had. */
export async function getOriginalList<List>(key: string): Promise<List | null> {
  try {
    return await request<List>({}, 'get-original-list', { key });
  } catch (error) {
    clientError(error, 'getOriginalList', 'GET_ORIGINAL_LIST', { params: { key } });
    return null;
  }
}

/** The region of wallpapers and help pages that belongs to the language. */
async function loadWpLags(): Promise<void> {
  try {
    if (config.isOffline()) return;
    logBootStep('Loading wallpapers');
    const regions = await getOriginalList<{ listItems?: Record<string, unknown>[] }>('WP_LAGS');
    config.wpLags.set(regions);
    const region = regions?.listItems?.[0]?.[config.verifyLag().toLowerCase()];
    if (region) config.currentWpLag.set(String(region).toLowerCase());
  } catch (error) {
    clientError(error, 'loadWpLags', 'LOAD_WP_LAGS');
  }
}

let start: Promise<void> | undefined;

/**
 * The start of languages, texts and lists, once for a visit. It waits for the service only as long as the language is
 * unknown or its texts are missing, and ten seconds at most; what comes later changes the screens by itself.
 */
export const initializeMultiConfigStore = (): Promise<void> => (start ??= startLanguages());

async function startLanguages(): Promise<void> {
  logBootStep('Loading configuration');
  // The texts of the last visit are there before any request.
  await Promise.all([stringItems.loaded, listItems.loaded]);
  config.announceLanguageChange();
  const suggestion = loadSuggestedLanguage();
  const synchronising = Promise.race([synchroniseLanguage(suggestion), delay(longestStart)])
    .catch((error) => void clientError(error, 'initializeMultiConfigStore', 'INITIALIZE_MULTI_CONFIG_STORE'))
    .finally(() => config.isMultiConfigLoaded.set(true));
  await Promise.race([suggestion, synchronising]);
  if (!areTextsAtHand()) await synchronising;
}

async function synchroniseLanguage(suggestion: Promise<void>): Promise<void> {
  logBootStep('Checking localization updates');
  await Promise.all([suggestion, loadLagVersions()]);
  logBootStep('Loading text resources');
  await reloadLanguage();
  void loadWpLags();
}

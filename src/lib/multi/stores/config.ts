import { get, writable } from 'svelte/store';
import { persistedSyncStore } from '../reimplement/persistedStore.ts';

const setting = <Value>(name: string, initial: Value, like?: unknown) =>
  persistedSyncStore<Value>(`multi.config.${name}:v2`, initial, { like });

/** The language in use, a code of the list SUPPORTED_LANGUAGES; "US" is English. Writing it changes the language. */
export const lag = setting('lag', 'US');
export const unknownVersions = { stringStableVersion: '0', listStableVersion: '0' };
/** The versions of texts and lists that the language service publishes. */
export const lagVersions = setting('lagVersions', unknownVersions, unknownVersions);

/** What the language service found out about the visitor, asked once per installation. */
export const gotSuggestedLag = setting('gotSuggestedLag', false);
export const suggestedLag = setting<string | null>('suggestedLag', null, '');
export const detectedIp = setting('detectedIp', '');
export const detectedCountryCode = setting('detectedCountryCode', 'US');
export const detectedCountry = setting('detectedCountry', '');
export const detectedRegionName = setting('detectedRegionName', '');
export const detectedCity = setting('detectedCity', '');
export const detectedIsUsDateFormat = setting('detectedIsUsDateFormat', true);
export const detectedTemperatureUnit = setting<'celsius' | 'fahrenheit'>('detectedTemperatureUnit', 'celsius');

/** The regions of wallpapers and help pages by language, and the one of the current language (lower case). */
export const wpLags = setting<{ listItems?: Record<string, unknown>[] } | null>('wpLags', null, {});
export const currentWpLag = setting('currentWpLag', 'us');

export const isDebugMode = setting('isDebugMode', false);
/** Shows every translated text with its key. */
export const isKeyShown = setting('isKeyShown', false);

/** Rises whenever texts or lists may read differently: whoever shows them reads them again. */
export const languageChangeCount = writable(0);
/** The start has done what it could for languages, texts and lists. */
export const isMultiConfigLoaded = writable(false);
export const isReloadingLanguage = writable(false);

/** By the browser's word at this moment. */
export const isOffline = (): boolean => globalThis.navigator?.onLine === false;
export const isOnLine = writable(!isOffline());
/** A page navigation is under way. */
export const isNavigating = writable(false);

export function announceLanguageChange(): void {
  languageChangeCount.update((count) => count + 1);
}

/** The current language code, never empty. */
export function verifyLag(): string {
  const code: unknown = get(lag);
  if (typeof code === 'string' && code) return code;
  lag.set('US');
  return 'US';
}

/** Keeps the cookie `lag` equal to the language, for the servers of the site's own origin. */
export function syncLagCookie(): () => void {
  return lag.subscribe((code) => {
    if (typeof document === 'undefined') return;
    document.cookie = `lag=${encodeURIComponent(code)}; path=/; max-age=31536000; SameSite=Lax`;
  });
}

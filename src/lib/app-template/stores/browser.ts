import Bowser from 'bowser';
import { get } from 'svelte/store';
import { persistedSyncStore } from '#lib/multi/reimplement/persistedStore.ts';
import { errorReporter } from '#lib/multi/utils/clientError.ts';

export interface BrowserInfo {
  name?: string;
  version?: string;
  /** The operating system with its version, as people say it. */
  os: string;
  /** "mobile", "tablet", "desktop" or "tv". */
  type?: string;
}

const clientError = errorReporter('src/lib/app-template/stores/browser');

/** The browser of the first visit: it is part of what the device's registration says, and stays. */
export const browserInfo = persistedSyncStore<BrowserInfo | null>('appTemplate.browser.browserInfo:v1', null, {
  like: {}
});

/** The same for whoever may ask before the start has found it out. */
export function getBrowserInfo(): BrowserInfo | null {
  initializeBrowserStore();
  return get(browserInfo);
}

export function initializeBrowserStore(): void {
  if (get(browserInfo)) return;
  try {
    const { browser, os, platform } = Bowser.parse(navigator.userAgent);
    browserInfo.set({
      name: browser.name,
      version: browser.version,
      os: [os.name, os.versionName ?? os.version].filter(Boolean).join(' '),
      type: platform.type
    });
  } catch (error) {
    clientError(error, 'loadBrowserInfo', 'LOAD_BROWSER_INFO');
  }
}

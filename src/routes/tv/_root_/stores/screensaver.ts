import { writable } from 'svelte/store';
import type { BackgroundSource, FetchStatus, RefreshInterval } from './dynamicWallpaper.ts';
import { settingsOf } from './settingsOf.ts';

export type SystemScreensaver = 'existing' | 'freeze' | 'replace';
export type ProtectionStyle = 'match-gallery' | 'match-ambient-flow' | 'solid-colors' | 'custom';

const setting = settingsOf('screensaver');

export const isScreenProtectionEnabled = setting('isScreenProtectionEnabled', false);
/** Idle minutes, from 1 to 999. */
export const screenProtectionTimer = setting('screenProtectionTimer', 20);
export const enableScreensaverActiveWidgets = setting('enableScreensaverActiveWidgets', true);
export const systemScreensaver = setting<SystemScreensaver>('systemScreensaver', 'freeze');
export const protectionStyle = setting<ProtectionStyle>('protectionStyle', 'match-gallery');
export const screensaverSolidColor = setting('screensaverSolidColor', '#000000');

export const screensaverBackgroundSource = setting<BackgroundSource>('dynamicBackgroundSource', 'bing');
export const screensaverSubredditName = setting('screensaverSubredditName', 'EarthPorn');
export const screensaverImageLink = setting('screensaverImageLink', '');
export const screensaverAutoRefreshInterval = setting<RefreshInterval>(
  'screensaverAutoRefreshInterval',
  'every-hour',
  null
);
export const lastScreensaverBingIndex = setting('lastBingIndex', -1);
export const lastScreensaverRefreshTime = setting('lastRefreshTime', 0);
export const screensaverFineArtObjectIds = setting<number[]>('fineArtObjectIds', [], [0]);
export const lastScreensaverFineArtInventoryTime = setting('lastFineArtInventoryTime', 0);

export const lastScreensaverFetchStatus = writable<FetchStatus>('idle');
export const isScreensaverWallpaperLoading = writable(false);
export const isScreenSaverVisible = writable(false);
/** Now, for lengths of time: it runs on evenly while the TV's clock is set right. */
export const steadyNow = (): number => performance.timeOrigin + performance.now();
/** By `steadyNow`. */
export const lastUserInteractionTimestamp = writable(steadyNow());

import { writable } from 'svelte/store';
import { settingsOf } from './settingsOf.ts';

const labelKey = (name: string) => `TOVIRA.TV.PAGES.OPTIONS.VISUAL_CUSTOMIZATION.BACKGROUND.label_${name}`;

/** String keys, or names that no language translates. */
export const backgroundSourceLabels = {
  'local-images': labelKey('local_images'),
  bing: 'Bing',
  nasa: 'Nasa',
  reddit: 'Reddit',
  'fine-art': labelKey('fine_art'),
  aerial: labelKey('aerial'),
  'dynamic-weather': labelKey('dynamic_weather'),
  'google-earth': labelKey('google_earth'),
  custom: labelKey('custom')
};
export type BackgroundSource = keyof typeof backgroundSourceLabels;
export const backgroundSources = Object.keys(backgroundSourceLabels) as BackgroundSource[];

export const refreshIntervals = [
  'every-minute',
  'every-5-minutes',
  'every-10-minutes',
  'every-20-minutes',
  'every-30-minutes',
  'every-45-minutes',
  'every-hour',
  'every-6-hours',
  'every-12-hours',
  'daily',
  'on-boot-only'
] as const;
export type RefreshInterval = (typeof refreshIntervals)[number];
export type FetchStatus = 'idle' | 'success' | 'error';

const setting = settingsOf('dynamicWallpaper');

export const isDynamicWallpaper = setting('isDynamicWallpaper', false);
export const dynamicBackgroundSource = setting<BackgroundSource>('dynamicBackgroundSource', 'bing');
export const dynamicSubredditName = setting('dynamicSubredditName', 'EarthPorn');
/** An address, a colour, or the id of one of `customWallpapers`. */
export const dynamicImageLink = setting('dynamicImageLink', '');
/** What is stored may also be a number of minutes. */
export const dynamicAutoRefreshInterval = setting<RefreshInterval>('dynamicAutoRefreshInterval', 'every-hour', null);
export const lastBingIndex = setting('lastBingIndex', -1);
export const lastRefreshTime = setting('lastRefreshTime', 0);
export const fineArtObjectIds = setting<number[]>('fineArtObjectIds', [], [0]);
export const lastFineArtInventoryTime = setting('lastFineArtInventoryTime', 0);

export const lastWallpaperFetchStatus = writable<FetchStatus>('idle');
export const isWallpaperLoading = writable(false);

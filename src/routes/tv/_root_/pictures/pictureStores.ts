/*
 * Gathers the stores behind the home screen's background and those behind the screensaver into two
 * records of one shape, so that the same fetching code can serve either. The records hold the
 * stores themselves, so a value set through a record reaches whoever subscribes to the store
 * directly.
 */
import {
  dynamicAutoRefreshInterval,
  dynamicBackgroundSource,
  dynamicImageLink,
  dynamicSubredditName,
  fineArtObjectIds,
  isWallpaperLoading,
  lastBingIndex,
  lastFineArtInventoryTime,
  lastRefreshTime,
  lastWallpaperFetchStatus
} from '../stores/dynamicWallpaper.ts';
import {
  isScreensaverWallpaperLoading,
  lastScreensaverBingIndex,
  lastScreensaverFetchStatus,
  lastScreensaverFineArtInventoryTime,
  lastScreensaverRefreshTime,
  screensaverAutoRefreshInterval,
  screensaverBackgroundSource,
  screensaverFineArtObjectIds,
  screensaverImageLink,
  screensaverSubredditName
} from '../stores/screensaver.ts';

/** What the picture engine and the rows of the options work on, for the home screen. */
export const wallpaperStores = {
  source: dynamicBackgroundSource,
  subreddit: dynamicSubredditName,
  link: dynamicImageLink,
  interval: dynamicAutoRefreshInterval,
  refreshTime: lastRefreshTime,
  bingIndex: lastBingIndex,
  artIds: fineArtObjectIds,
  artIdsTime: lastFineArtInventoryTime,
  status: lastWallpaperFetchStatus,
  isLoading: isWallpaperLoading,
  /** Asks for a new picture at once. */
  updateEvent: 'updateDynamicWallpaper'
};
/**
 * Taken from the home screen's record, so a field added there must be given for the screensaver
 * too.
 */
export type PictureStores = typeof wallpaperStores;

/**
 * With an index of its own, a Bing fetch for the screensaver doesn't change which index the home
 * screen skips next.
 */
export const screensaverStores: PictureStores = {
  source: screensaverBackgroundSource,
  subreddit: screensaverSubredditName,
  link: screensaverImageLink,
  interval: screensaverAutoRefreshInterval,
  refreshTime: lastScreensaverRefreshTime,
  bingIndex: lastScreensaverBingIndex,
  artIds: screensaverFineArtObjectIds,
  artIdsTime: lastScreensaverFineArtInventoryTime,
  status: lastScreensaverFetchStatus,
  isLoading: isScreensaverWallpaperLoading,
  updateEvent: 'updateScreensaverWallpaper'
};

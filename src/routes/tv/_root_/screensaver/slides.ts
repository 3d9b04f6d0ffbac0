// What the screensaver shows, by its style. Two layers take turns, so that one picture fades into the next.
import { derived, get, writable } from 'svelte/store';
import { eventBus } from '#lib/multi/stores/eventBus.ts';
import { getListItems } from '#lib/multi/stores/list.ts';
import { timeUnits } from '#lib/multi/utils/constants.ts';
import { isNative } from '#lib/multi/utils/native.ts';
import { dynamicImageLink } from '../stores/dynamicWallpaper.ts';
import { isScreenSaverVisible, protectionStyle, screensaverSolidColor } from '../stores/screensaver.ts';
import { customWallpapers, getDefaultWallpaper, resolveImageLink } from '../stores/wallpaper.ts';
import { screenClass, toGalleryItem } from '../pictures/gallery.ts';
import { getIntervalMs } from '../pictures/intervals.ts';
import { createPictureEngine } from '../pictures/pictureEngine.ts';
import { screensaverStores as stores } from '../pictures/pictureStores.ts';
import { isColor, pickRandom } from '../pictures/pictureValues.ts';
import { preloadImage } from '../pictures/preloadImage.ts';
import { pictureSources } from '../pictures/sources.ts';

/** Until a first picture has loaded, the one that comes with the app keeps the screen from being black. */
export const layers = writable({ items: [getDefaultWallpaper(), ''], active: 0 });

let current = '';
let loading: { item: string; request: AbortController } | undefined;

function stopLoading(): void {
  loading?.request.abort();
  loading = undefined;
}

function fadeTo(item: string): void {
  stopLoading();
  if (item === current) return;
  current = item;
  layers.update(({ items, active }) => ({ items: items.with(1 - active, item), active: 1 - active }));
}

function cutTo(item: string): void {
  current = item;
  layers.set({ items: [item, ''], active: 0 });
}

function showColor(color: string): void {
  stopLoading();
  if (color) cutTo(color);
}

/** The layers load their pictures anew at each opening, and the network may have gone since the last. */
export function handleLayerError(item: string): void {
  if (item === current) cutTo(getDefaultWallpaper());
}

/** Only the newest wish counts, and a picture that doesn't load changes nothing. */
async function show(link: string): Promise<void> {
  const item = resolveImageLink(link, get(customWallpapers));
  if (!item || item === loading?.item) return;
  if (item === current || isColor(item)) return fadeTo(item);
  stopLoading();
  const request = new AbortController();
  loading = { item, request };
  try {
    await preloadImage(item, request.signal);
    if (!request.signal.aborted) fadeTo(item);
  } catch {
    if (request.signal.aborted) return;
    stopLoading();
    console.warn('FAILED TO LOAD WALLPAPER FOR SCREENSAVER', item.slice(0, 200));
  }
}

/** The style has changed, and the gallery hasn't been asked since. */
let isPickOwed = false;

function pickFromGallery(): void {
  const pool = [
    ...getListItems('TOVIRATV_WALLPAPERS').map((row) => toGalleryItem(row, get(screenClass)).imageUrl),
    ...get(customWallpapers).map(({ data }) => data)
  ];
  const item = pickRandom(pool.filter((one) => one !== current && (navigator.onLine || one.startsWith('data:'))));
  if (!item) return;
  isPickOwed = false;
  void show(item);
}

const engine = createPictureEngine(stores, {
  command: 'FETCH_SCREENSAVER_WALLPAPER',
  isQuiet: true,
  isStrict: true,
  hasToasts: isNative,
  onpicture: fadeTo
});

function fetchAnew(): void {
  engine.abort();
  void engine.fetchWallpaper(true);
}

function handleScreensaverAutoRefreshCheck(): void {
  if (pictureSources[get(stores.source)]?.isChosen || !engine.mayRefresh()) return;
  if (engine.isDue() || !current) void engine.fetchWallpaper();
}

function forceUpdate(): void {
  stores.status.set('idle');
  const style = get(protectionStyle);
  if (style === 'solid-colors') showColor(get(screensaverSolidColor));
  else if (style === 'match-ambient-flow') void show(get(dynamicImageLink));
  else if (style === 'custom') fetchAnew();
  else pickFromGallery();
}

const settings = derived(
  [protectionStyle, stores.source, stores.subreddit, stores.interval, isScreenSaverVisible],
  ([style, source, subreddit, interval, isShown]) => ({ style, source, subreddit, interval, isShown })
);
const followed = derived([screensaverSolidColor, dynamicImageLink, stores.link, customWallpapers], (values) => values);

/** Styles that show what a store holds. */
function follow(): void {
  const { style, source, isShown } = get(settings);
  if (style === 'solid-colors') showColor(get(screensaverSolidColor));
  else if (isShown && style === 'match-ambient-flow') void show(get(dynamicImageLink));
  else if (isShown && style === 'custom' && (!current || pictureSources[source]?.isChosen)) void show(get(stores.link));
}

/** Returns what stops it. While the screensaver is hidden, no timer runs. */
export function syncSlides(): () => void {
  let seen = get(settings);
  let ownPictures: string[] = [];
  let timer: ReturnType<typeof setInterval> | undefined;

  const stops = [
    settings.subscribe((now) => {
      const { style, source, subreddit, interval, isShown } = now;
      const isNewStyle = style !== seen.style;
      const isNewSource = source !== seen.source;
      const isNewSubreddit = source === 'reddit' && subreddit !== seen.subreddit;
      seen = now;
      clearInterval(timer);
      isPickOwed ||= isNewStyle;
      if (isNewStyle) stopLoading();
      // The colour is black unless chosen otherwise, and would stay if the new style's picture didn't come.
      if (isNewStyle && isColor(current)) cutTo(getDefaultWallpaper());
      if (isNewSource) engine.leaveSource();
      if (style !== 'custom') engine.abort();
      follow();

      if (style === 'custom') {
        if (isShown) timer = setInterval(handleScreensaverAutoRefreshCheck, 10 * timeUnits.SECOND);
        const isEmpty = isShown && !get(stores.link) && engine.mayRefresh();
        if (isNewStyle || isNewSource || isNewSubreddit || isEmpty) fetchAnew();
      } else if (isShown && style !== 'solid-colors' && style !== 'match-ambient-flow') {
        const period = getIntervalMs(interval);
        if (period < Infinity) timer = setInterval(pickFromGallery, period);
        if (isPickOwed || !current || isColor(current)) pickFromGallery();
      }
    }),
    customWallpapers.subscribe((pictures) => {
      const kept = pictures.map(({ data }) => data);
      // A picture that was deleted doesn't come back at the next opening.
      if (ownPictures.includes(current) && !kept.includes(current)) {
        cutTo(getDefaultWallpaper());
        isPickOwed = true;
      }
      ownPictures = kept;
    }),
    followed.subscribe(follow),
    eventBus.on(stores.updateEvent, forceUpdate)
  ];

  return () => {
    for (const stop of stops) stop();
    clearInterval(timer);
    stopLoading();
    engine.abort();
  };
}

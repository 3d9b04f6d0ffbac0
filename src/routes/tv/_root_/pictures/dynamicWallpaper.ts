/*
 * Decides when the picture engine fetches: at the start, on a timer, after a change of settings
 * and on an update event. The stores are shared with the engine, which writes the link that is
 * watched here.
 */
import { derived, get } from 'svelte/store';
import { eventBus } from '#lib/multi/stores/eventBus.ts';
import { timeUnits } from '#lib/multi/utils/constants.ts';
import { isDynamicWallpaper } from '../stores/dynamicWallpaper.ts';
import { createPictureEngine } from './pictureEngine.ts';
import { wallpaperStores as stores } from './pictureStores.ts';

/** Keeps the home screen's changing picture fresh. Returns what stops it. */
export function syncDynamicWallpaper(): () => void {
  const engine = createPictureEngine(stores, { command: 'FETCH_WALLPAPER' });

  function handleAutoRefreshCheck(isBoot = false): void {
    // With a link present, "on-boot-only" is never due by age, so the start is its one automatic
    // chance.
    const isDue = engine.isDue() || (isBoot && get(stores.interval) === 'on-boot-only');
    if (get(isDynamicWallpaper) && isDue && engine.mayRefresh()) void engine.fetchWallpaper();
  }

  // A source that was chosen while the picture stood still counts as new when it is switched on.
  let seenSource = get(stores.source);
  const settings = derived([isDynamicWallpaper, stores.source, stores.link], (values) => values);
  const stopFollowing = settings.subscribe(([isOn, source, link]) => {
    if (!isOn) return;
    const isNew = source !== seenSource;
    seenSource = source;
    if (isNew) engine.leaveSource();
    // The link that a fetch writes runs this again, but by then the source is known and the link
    // is filled, so no loop arises.
    if (source !== 'local-images' && (isNew || (!link && engine.mayRefresh()))) void engine.fetchWallpaper();
  });

  handleAutoRefreshCheck(true);
  // Checks every ten seconds whether a picture is due, whatever the interval.
  const timer = setInterval(() => handleAutoRefreshCheck(), 10 * timeUnits.SECOND);
  const stopListening = eventBus.on(stores.updateEvent, () => {
    stores.status.set('idle');
    void engine.fetchWallpaper(true);
  });

  return () => {
    clearInterval(timer);
    stopFollowing();
    stopListening();
    engine.abort();
  };
}

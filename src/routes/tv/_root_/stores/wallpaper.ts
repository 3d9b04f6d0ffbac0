import { get, writable } from 'svelte/store';
import { is2K, is4K, is8K, isFHD, isHD } from '#lib/multi/stores/media.ts';
import { errorReporter } from '#lib/multi/utils/clientError.ts';
import { pickLike } from '#lib/multi/utils/plainData.ts';
import { getStorageItem, setStorageItem } from '#lib/multi/utils/storage.ts';
import { dynamicImageLink } from './dynamicWallpaper.ts';
import { screensaverImageLink } from './screensaver.ts';
import {
  assertSize,
  deleteCustomItem,
  loadCustomItem,
  loadWallpaper,
  saveCustomItem,
  saveWallpaper
} from './wallpaperPieces.ts';

/** A picture that the user loaded from the device. */
export interface CustomWallpaper {
  id: string;
  /** A data address. */
  data: string;
  timestamp: number;
}

const clientError = errorReporter('src/tovira/routes/tv/_root_/stores/wallpaper');

export const customWallpaperLimit = 6;
const listKey = 'stores.wallpaper.custom_list';
/** An entry with more data than this comes from a version that kept the pictures in the list. */
const legacyInlineLength = 500;

/** Runs one piece of work after the other: two saves must not mix their pieces. */
function createQueue(first: Promise<unknown>) {
  let last = first;
  return <Result>(work: () => Promise<Result>): Promise<Result> => {
    const running = last.then(work);
    last = running.catch(() => {}); // Whoever asked for the work hears of its failure.
    return running;
  };
}

export function getDefaultWallpaper(): string {
  const classes = { '8k': is8K, '4k': is4K, '2k': is2K, fhd: isFHD, hd: isHD };
  const size = Object.entries(classes).find(([, flag]) => get(flag))?.[0] ?? 'sd';
  return `/images/wallpapers/wallpaper_primary_${size}.webp`;
}

export function createSplitWallpaperStore() {
  const store = writable(getDefaultWallpaper());
  let isChosen = false;

  const loaded = loadWallpaper().then(
    (stored) => void (stored && !isChosen && store.set(stored)),
    (error) => void clientError(error, 'createSplitWallpaperStore', 'WALLPAPER_STORE_INIT_LOAD')
  );
  const inTurn = createQueue(loaded);

  function choose(value: string): Promise<void> {
    isChosen = true;
    store.set(value);
    return inTurn(() => saveWallpaper(value));
  }

  return {
    subscribe: store.subscribe,
    /** Settles once the stored wallpaper has been read. Never rejects. */
    loaded,
    /** Shows at once; fails when it could not be saved. */
    async set(value: string): Promise<void> {
      try {
        await choose(value);
      } catch (error) {
        clientError(error, 'set', 'WALLPAPER_STORE_SET_SAVE');
        throw error;
      }
    },
    update(change: (value: string) => string): void {
      choose(change(get(store))).catch((error) => clientError(error, 'update', 'WALLPAPER_STORE_UPDATE_SAVE'));
    }
  };
}

const saveList = (list: CustomWallpaper[]) =>
  setStorageItem(
    listKey,
    list.map(({ id, timestamp }) => ({ id, timestamp }))
  );

async function loadCustomWallpapers(): Promise<CustomWallpaper[]> {
  const stored = await getStorageItem<(Omit<CustomWallpaper, 'data'> & { data?: string })[]>(listKey);
  const list: CustomWallpaper[] = [];
  let hasLegacyEntry = false;
  for (const { id, timestamp, data: inline = '' } of pickLike([{ id: '' }], stored) ?? []) {
    try {
      const isLegacy = inline.length > legacyInlineLength;
      if (isLegacy) await saveCustomItem(id, inline);
      hasLegacyEntry ||= isLegacy;
      const data = isLegacy ? inline : await loadCustomItem(id);
      if (data) list.push({ id, data, timestamp });
      else console.warn(`[WallpaperStore] Data missing for custom wallpaper ${id}`);
    } catch (error) {
      console.error(`[WallpaperStore] Error loading custom wallpaper item ${id}`, error);
    }
  }
  if (hasLegacyEntry) await saveList(list);
  return list;
}

/** Every change waits for the stored list, which it would otherwise replace. */
export function createCustomWallpaperStore() {
  const store = writable<CustomWallpaper[]>([]);
  const loaded = loadCustomWallpapers().then(store.set, (error) =>
    console.error('[WallpaperStore] Failed to load custom wallpapers', error)
  );
  const inTurn = createQueue(loaded);

  async function publish(list: CustomWallpaper[], save: () => Promise<void>, occasion = '') {
    store.set(list);
    try {
      await save();
      return list;
    } catch (error) {
      console.error(`[WallpaperStore] Failed to save custom wallpaper list${occasion}`, error);
      throw error;
    }
  }

  async function add(data: string): Promise<CustomWallpaper[] | undefined> {
    if (!data) return;
    assertSize(data, 'Custom wallpaper');
    const before = get(store);
    const twin = before.find((entry) => entry.data === data);
    if (!twin && before.length >= customWallpaperLimit) throw new Error('CUSTOM_WALLPAPER_LIMIT_REACHED');
    let timestamp = Date.now();
    while (before.some(({ id }) => id === `custom_${timestamp}`)) timestamp++;
    const id = `custom_${timestamp}`;
    const list = [{ id, data, timestamp }, ...before.filter((entry) => entry !== twin)].slice(0, customWallpaperLimit);
    return publish(list, async () => {
      await saveCustomItem(id, data);
      await saveList(list);
      // The same picture has a new id now.
      for (const link of [dynamicImageLink, screensaverImageLink]) if (get(link) === twin?.id) link.set(id);
      for (const entry of before) if (!list.includes(entry)) await deleteCustomItem(entry.id);
    });
  }

  async function updateImage(id: string, data: string): Promise<CustomWallpaper[] | undefined> {
    if (!data) return;
    assertSize(data);
    if (!get(store).some((entry) => entry.id === id)) return get(store);
    const list = get(store).map((entry) => (entry.id === id ? { id, data, timestamp: Date.now() } : entry));
    return publish(list, () => saveCustomItem(id, data).then(() => saveList(list)), ' after update');
  }

  function remove(id: string): Promise<CustomWallpaper[]> {
    const list = get(store).filter((entry) => entry.id !== id);
    // It is gone from the screen, and at worst is back after a restart.
    return publish(list, () => deleteCustomItem(id).then(() => saveList(list)), ' after remove').catch(() => list);
  }

  return {
    subscribe: store.subscribe,
    /** Settles once the stored pictures have been read. Never rejects. */
    loaded,
    /** Fails with "WALLPAPER_TOO_LARGE" or "CUSTOM_WALLPAPER_LIMIT_REACHED". */
    add: (data: string) => inTurn(() => add(data)),
    updateImage: (id: string, data: string) => inTurn(() => updateImage(id, data)),
    remove: (id: string) => inTurn(() => remove(id))
  };
}

/** The still wallpaper: an address, a data address or a colour. */
export const currentWallpaper = createSplitWallpaperStore();
/** Newest first. */
export const customWallpapers = createCustomWallpaperStore();

/** The picture behind the id of an own one; every other link only loses the blanks that came with pasting it. */
export const resolveImageLink = (link: string, pictures: CustomWallpaper[]): string =>
  pictures.find(({ id }) => id === link)?.data || link.trim();

export const isVideoLink = (link: string): boolean =>
  !link.startsWith('data:') && /\.(mp4|mov|webm)(\?.*)?$/i.test(link);

/** For a style rule, which a bracket or a quote in the address would end. */
export const toCssUrl = (address: string): string => `url("${address.replace(/["\\\n\r\f]/g, encodeURIComponent)}")`;

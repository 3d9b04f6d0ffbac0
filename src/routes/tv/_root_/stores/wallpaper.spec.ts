import { get } from 'svelte/store';
import { beforeEach, expect, test, vi } from 'vitest';
import { dynamicImageLink } from './dynamicWallpaper.ts';
import { createCustomWallpaperStore, createSplitWallpaperStore, getDefaultWallpaper } from './wallpaper.ts';
import { pieceSize } from './wallpaperPieces.ts';

const device = vi.hoisted(() => ({ items: new Map<string, unknown>(), writesLeft: Infinity }));

vi.mock('#lib/multi/utils/storage.ts', () => ({
  mayWriteStorage: () => true,
  getStorageItem: async (key: string) => device.items.get(key) ?? null,
  async setStorageItem(key: string, value: unknown) {
    if (device.writesLeft-- <= 0) throw new Error('The power is gone.');
    device.items.set(key, value);
  }
}));

const picture = (letter: string, length = 600) => 'data:'.padEnd(length, letter);

async function afterRestart() {
  device.writesLeft = Infinity;
  const [still, own] = [createSplitWallpaperStore(), createCustomWallpaperStore()];
  await Promise.all([still.loaded, own.loaded]);
  return { still: get(still), own: get(own) };
}

beforeEach(() => {
  device.items.clear();
  device.writesLeft = Infinity;
  vi.spyOn(console, 'error').mockImplementation(() => {});
});

test.each([pieceSize - 1, pieceSize, 2 * pieceSize + 1])(
  'a picture of %i characters outlasts a restart',
  async (size) => {
    await createSplitWallpaperStore().set(picture('a', size));
    await createCustomWallpaperStore().add(picture('b', size));
    const { still, own } = await afterRestart();
    expect([still === picture('a', size), own[0]!.data === picture('b', size)]).toEqual([true, true]);
  }
);

test('a refused picture leaves the stored wallpaper alone', async () => {
  const store = createSplitWallpaperStore();
  await store.set('#123456');
  await expect(store.set(picture('a', 20 * 1024 * 1024 + 1))).rejects.toThrow('WALLPAPER_TOO_LARGE');
  expect((await afterRestart()).still).toBe('#123456');
});

test.each([0, 1, 2, 3, 41, 42])('a power cut after %i writes leaves a whole picture or the default', async (writes) => {
  const [old, fresh] = ['a', 'b'].map((letter) => picture(letter, 2 * pieceSize + 9));
  const store = createSplitWallpaperStore();
  await store.set(old!);
  device.writesLeft = writes;
  await expect(store.set(fresh!)).rejects.toThrow();
  expect([old, fresh, getDefaultWallpaper()].includes((await afterRestart()).still)).toBe(true);
});

test.each([0, 2, 3, 4, 6])('a power cut after %i writes of a replacement keeps a whole picture', async (writes) => {
  const [first, old, fresh] = ['a', 'b', 'c'].map((letter) => picture(letter, 2 * pieceSize + 9));
  const store = createCustomWallpaperStore();
  const { id } = (await store.add(first!))![0]!;
  await store.updateImage(id, old!);
  device.writesLeft = writes;
  await expect(store.updateImage(id, fresh!)).rejects.toThrow();
  const { own } = await afterRestart();
  expect(own.map(({ data }) => [old, fresh].indexOf(data))).toEqual([writes < 4 ? 0 : 1]);
});

test('what is chosen right after the start neither loses nor is lost to what was stored', async () => {
  await createCustomWallpaperStore().add(picture('a'));
  await createSplitWallpaperStore().set('#111111');
  const still = createSplitWallpaperStore();
  await Promise.all([createCustomWallpaperStore().add(picture('b')), still.set('#222222')]);
  expect(get(still)).toBe('#222222');
  expect((await afterRestart()).own.map(({ data }) => data)).toEqual([picture('b'), picture('a')]);
});

test('a seventh picture is refused, and a known one moves to the front with its link', async () => {
  const store = createCustomWallpaperStore();
  await Promise.all([...'abcdef'].map((letter) => store.add(picture(letter))));
  await expect(store.add(picture('g'))).rejects.toThrow('CUSTOM_WALLPAPER_LIMIT_REACHED');
  dynamicImageLink.set(get(store).at(-1)!.id);
  await store.add(picture('a'));
  const { own } = await afterRestart();
  expect(own).toHaveLength(6);
  expect(own[0]).toMatchObject({ id: get(dynamicImageLink), data: picture('a') });
});

test('what older versions stored is still read', async () => {
  device.items.set('stores.wallpaper.chunk_0', 'data:a').set('stores.wallpaper.chunk_1', 'b');
  device.items.set('stores.wallpaper.custom_list', [{ id: 'custom_1', timestamp: 1, data: picture('c') }]);
  await afterRestart();
  expect(device.items.get('stores.wallpaper.custom_list')).toEqual([{ id: 'custom_1', timestamp: 1 }]);
  expect(await afterRestart()).toMatchObject({ still: 'data:ab', own: [{ data: picture('c') }] });
});

import { getStorageItem, setStorageItem } from '#lib/multi/utils/storage.ts';

/*
 * Pictures are too long for one value of the device's storage, so they lie in pieces, with a head record that counts
 * them. A TV loses its power without warning: the head record is withdrawn before a piece is overwritten and written
 * again last, so that old and new pieces are never joined.
 */

interface SplitStorageConfig {
  isSplit: boolean;
  chunkCount: number;
  totalSize: number;
}

export const pieceSize = 800 * 1024;
const mebibyte = 1024 * 1024;
const sizeLimit = 20 * mebibyte;

const numbers = (count: number) => Array.from({ length: count }, (_, index) => index);
const countPieces = (data: string) => Math.ceil(data.length / pieceSize);

export function assertSize(data: string, subject = 'Wallpaper'): void {
  if (data.length <= sizeLimit) return;
  const size = (data.length / mebibyte).toFixed(2);
  console.error(`[WallpaperStore] ${subject} too large: ${size}MB. Limit is ${sizeLimit / mebibyte}MB.`);
  throw new Error('WALLPAPER_TOO_LARGE');
}

/** Pieces beyond the end of the data are emptied. */
async function writePieces(prefix: string, data: string, count: number): Promise<void> {
  const pieceAt = (index: number) => data.slice(index * pieceSize, (index + 1) * pieceSize);
  await Promise.all(numbers(count).map((index) => setStorageItem(prefix + index, pieceAt(index))));
}

async function readPieces(prefix: string, count: number): Promise<string> {
  return (await Promise.all(numbers(count).map((index) => getStorageItem<string>(prefix + index)))).join('');
}

const urlKey = 'stores.wallpaper.url';
const headKey = 'stores.wallpaper.config';
const piecePrefix = 'stores.wallpaper.chunk_';
const pieceKeys = 40;

const headOf = (data: string): SplitStorageConfig => ({
  isSplit: data.length >= pieceSize,
  chunkCount: countPieces(data),
  totalSize: data.length
});

export async function saveWallpaper(value: string): Promise<void> {
  if (value && !value.startsWith('data:')) return setStorageItem(urlKey, value);
  assertSize(value);
  await setStorageItem(headKey, headOf(''));
  await writePieces(piecePrefix, value, pieceKeys);
  await setStorageItem(headKey, headOf(value));
  await setStorageItem(urlKey, '');
}

/** Empty when no whole one is stored. */
export async function loadWallpaper(): Promise<string> {
  const url = await getStorageItem<string>(urlKey);
  if (url) return url;
  // Older versions wrote no head record.
  const head = await getStorageItem<SplitStorageConfig>(headKey);
  const data = await readPieces(piecePrefix, head?.chunkCount ?? pieceKeys);
  return !head || data.length === head.totalSize ? data : '';
}

const itemKey = (id: string) => `stores.wallpaper.custom_item_${id}`;
const itemPiecePrefix = (id: string) => `${itemKey(id)}_chunk_`;

/** An item's key holds the picture itself, or its head record as a text. */
function parseHead(text: string): SplitStorageConfig | undefined {
  if (!text.startsWith('{"isSplit":true')) return;
  try {
    return JSON.parse(text);
  } catch {
    console.warn('Failed to parse custom wallpaper config, treating as raw');
  }
}

export async function deleteCustomItem(id: string): Promise<void> {
  try {
    const head = parseHead((await getStorageItem<string>(itemKey(id))) ?? '');
    if (head) await writePieces(itemPiecePrefix(id), '', head.chunkCount);
  } catch (error) {
    console.warn('Error cleanup custom chunks', error);
  }
  await setStorageItem(itemKey(id), '');
}

export async function saveCustomItem(id: string, data: string): Promise<void> {
  await deleteCustomItem(id);
  if (data.length <= pieceSize) return setStorageItem(itemKey(id), data);
  await writePieces(itemPiecePrefix(id), data, countPieces(data));
  await setStorageItem(itemKey(id), JSON.stringify(headOf(data)));
}

/** Empty when no whole one can be read. */
export async function loadCustomItem(id: string): Promise<string> {
  try {
    const text = (await getStorageItem<string>(itemKey(id))) ?? '';
    const head = parseHead(text);
    if (!head) return text;
    const data = await readPieces(itemPiecePrefix(id), head.chunkCount);
    return data.length === head.totalSize ? data : '';
  } catch (error) {
    console.error(`[WallpaperStore] Load error for ${id}`, error);
    return '';
  }
}

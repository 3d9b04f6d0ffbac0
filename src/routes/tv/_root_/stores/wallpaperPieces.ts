import { getStorageItem, setStorageItem } from '#lib/multi/utils/storage.ts';

/*
 * Pictures are too long for one value of the device's storage, so they lie in pieces, with a head record that counts
 * them. A TV loses its power without warning: no piece is overwritten while a head record counts it, and the head
 * record is written last, so that old and new pieces are never joined.
 */

interface SplitStorageConfig {
  isSplit: boolean;
  chunkCount: number;
  totalSize: number;
  /** The number of an own picture's first piece, where that isn't 0. */
  firstChunk?: number;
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
async function writePieces(prefix: string, data: string, count: number, first = 0): Promise<void> {
  const pieceAt = (index: number) => data.slice(index * pieceSize, (index + 1) * pieceSize);
  await Promise.all(numbers(count).map((index) => setStorageItem(prefix + (first + index), pieceAt(index))));
}

async function readPieces(prefix: string, count: number, first = 0): Promise<string> {
  return (await Promise.all(numbers(count).map((index) => getStorageItem<string>(prefix + (first + index))))).join('');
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
  const url = await getStorageItem(urlKey);
  if (url && typeof url === 'string') return url;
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

/** The new picture is laid beside the old one, which goes only when the item's key has changed. */
export async function saveCustomItem(id: string, data: string): Promise<void> {
  const prefix = itemPiecePrefix(id);
  const warn = (error: unknown) => console.warn('Error cleanup custom chunks', error);
  const old = parseHead((await getStorageItem<string>(itemKey(id)).catch(warn)) ?? '');
  if (data.length <= pieceSize) await setStorageItem(itemKey(id), data);
  else {
    const firstChunk = old && !old.firstChunk ? pieceKeys : undefined;
    await writePieces(prefix, data, countPieces(data), firstChunk);
    await setStorageItem(itemKey(id), JSON.stringify({ ...headOf(data), firstChunk }));
  }
  if (old) await writePieces(prefix, '', old.chunkCount, old.firstChunk).catch(warn);
}

export const deleteCustomItem = (id: string): Promise<void> => saveCustomItem(id, '');

/** Empty when no whole one can be read. */
export async function loadCustomItem(id: string): Promise<string> {
  try {
    const text = (await getStorageItem<string>(itemKey(id))) ?? '';
    const head = parseHead(text);
    if (!head) return text;
    const data = await readPieces(itemPiecePrefix(id), head.chunkCount, head.firstChunk);
    return data.length === head.totalSize ? data : '';
  } catch (error) {
    console.error(`[WallpaperStore] Load error for ${id}`, error);
    return '';
  }
}

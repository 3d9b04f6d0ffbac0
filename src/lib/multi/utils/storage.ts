import { clear, createStore, get, set, type UseStore } from 'idb-keyval';
import { hasWindow } from './hasWindow.ts';
import { callNative, isNative } from './native.ts';

let isWritingStopped = false;

/** For a reset: until the page has been loaded anew, no store may write back what has been cleared. */
export function stopStorageWrites(): void {
  isWritingStopped = true;
}
export const mayWriteStorage = (): boolean => hasWindow && !isWritingStopped;

let database: UseStore | undefined;
const openDatabase = () => (database ??= createStore('tovira', 'items'));

function fail(functionName: string, key: string, error: unknown): never {
  console.error(`[src/lib/multi/utils/storage] ${functionName} failed for key="${key}":`, error);
  throw error;
}

/** Keeps a value of any size: in the device's own storage in the app, in the browser's database elsewhere. */
export async function setStorageItem(key: string, value: unknown): Promise<void> {
  if (!mayWriteStorage()) return;
  try {
    const text = JSON.stringify(value);
    if (isNative) await callNative('Essentials', 'setStorageItem', { key, value: text });
    else await set(key, text, openDatabase());
  } catch (error) {
    fail('setStorageItem', key, error);
  }
}

export async function getStorageItem<Value>(key: string): Promise<Value | null> {
  if (!hasWindow) return null;
  try {
    const text = isNative
      ? (await callNative<{ value: string | null }>('Essentials', 'getStorageItem', { key })).value
      : await get<string>(key, openDatabase());
    return text ? (JSON.parse(text) as Value) : null;
  } catch (error) {
    return fail('getStorageItem', key, error);
  }
}

/** Empties the browser's database; the device's own storage is not touched. */
export async function clearStorageDatabase(): Promise<void> {
  if (hasWindow) await clear(openDatabase());
}

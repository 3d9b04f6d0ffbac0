import { get, writable, type Writable } from 'svelte/store';
import { hasWindow } from '../utils/hasWindow.ts';
import { isLike, isRecord, pickLike } from '../utils/plainData.ts';
import { getStorageItem, mayWriteStorage, setStorageItem } from '../utils/storage.ts';

/** A store whose value survives a reload. */
export interface PersistedStore<Value> extends Writable<Value> {
  /** Back to the value that the store began with. */
  reset(): void;
  /** From now on, what has been stored passes through this, the present value first. */
  completeWith(complete: (stored: Value) => Value): void;
}

export interface PersistedAsyncStore<Value> extends Writable<Value> {
  /** Settles once the stored value has been read, or could not be read. Never rejects. */
  readonly loaded: Promise<void>;
  /** Writes the present value at once; tells whether it is stored now. */
  save(): Promise<boolean>;
}

interface Kind {
  /**
   * What a stored value must be like: `''` where the initial one is null, `[{ id: '' }]` for a list of records. Without
   * it, a text takes the place of a text, a list that of a list.
   */
  like?: unknown;
}

interface Options extends Kind {
  /** `session` ends with the browser tab. */
  storage?: 'local' | 'session';
  /** Off for what belongs to one window, such as a layout chosen by its width. */
  followsOtherTabs?: boolean;
}

function report(step: string, key: string, error: unknown): void {
  console.error(`[src/lib/multi/reimplement/persistedStore] persisted (${step}) failed for key="${key}":`, error);
}

const kindOf = (value: unknown) => (Array.isArray(value) ? [] : isRecord(value) ? {} : value);

/** What of a stored value can be used; undefined for nothing. A former release, or a fault, may have stored anything. */
function check<Value>(key: string, like: unknown, stored: Value): Value | undefined {
  if (isLike(like, stored)) return stored;
  report('check', key, 'What is stored, or a part of it, is of another kind.');
  return pickLike(like, stored);
}

const syncStores = new Map<string, PersistedStore<never>>();
const followers = new Map<string, (text: string) => void>();

function followOtherTabs(key: string, follower: (text: string) => void): void {
  if (!followers.size) {
    window.addEventListener('storage', ({ key, newValue, storageArea }) => {
      // A key that another tab removed leaves this tab as it is.
      if (key !== null && newValue !== null && storageArea !== sessionStorage) followers.get(key)?.(newValue);
    });
  }
  followers.set(key, follower);
}

/**
 * For small values that must be there before the first paint. One store per key: a second call with the same key gives
 * the same store. Full or blocked storage costs the persistence, never the value.
 */
export function persistedSyncStore<Value>(
  key: string,
  initialValue: Value,
  { storage = 'local', followsOtherTabs = true, like = kindOf(initialValue) }: Options = {}
): PersistedStore<Value> {
  const id = `${storage}:${key}`;
  const existing = syncStores.get(id) as PersistedStore<Value> | undefined;
  if (existing) return existing;

  // Always a copy: whoever changes a list in place must not change what `reset` goes back to.
  const initial = () => structuredClone(initialValue);
  const { subscribe, set: publish } = writable(initial());

  /** What this store last read or wrote: anything else in the storage comes from another tab. */
  let knownText: string | null = null;
  let complete = (stored: Value) => stored;

  function accept(text: string): void {
    knownText = text;
    try {
      const stored: Value | null = JSON.parse(text);
      const usable = stored === null ? initial() : check(key, like, stored);
      if (usable !== undefined) publish(complete(usable));
    } catch (error) {
      report('parse', key, error);
    }
  }

  function read(): void {
    if (!hasWindow) return;
    try {
      const text = window[`${storage}Storage`].getItem(key);
      if (text !== null && text !== knownText) accept(text);
    } catch (error) {
      report('getItem', key, error);
    }
  }

  function set(value: Value): void {
    if (mayWriteStorage()) {
      try {
        const text = JSON.stringify(value);
        window[`${storage}Storage`].setItem(key, text);
        knownText = text;
      } catch (error) {
        report('setItem', key, error);
      }
    }
    // Last, because a subscriber may set the store again, and the newest value must be the stored one.
    publish(value);
  }

  const store: PersistedStore<Value> = {
    subscribe,
    set,
    update(change) {
      // Another tab may have written a moment ago, and its event is still on the way.
      if (followsOtherTabs) read();
      set(change(get(store)));
    },
    reset: () => set(initial()),
    completeWith(completeStored) {
      complete = completeStored;
      try {
        publish(complete(get(store)));
      } catch (error) {
        report('complete', key, error);
        publish(initial());
      }
    }
  };

  read();
  if (hasWindow && storage === 'local' && followsOtherTabs) followOtherTabs(key, accept);
  syncStores.set(id, store as unknown as PersistedStore<never>);
  return store;
}

/** What is in memory is newer than what was stored, so it wins. */
function merge(stored: unknown, current: unknown): unknown {
  if (isRecord(stored) && isRecord(current)) return { ...stored, ...current };
  if (!Array.isArray(stored) || !Array.isArray(current)) return stored;
  const byId = new Map<unknown, unknown>();
  for (const entry of [...stored, ...current]) if (isRecord(entry) && 'id' in entry) byId.set(entry.id, entry);
  return [...byId.values()];
}

/**
 * For large collections: begins with the initial value, takes in the stored one when it has been read, and writes
 * 100 ms after the last change. Changes made before that are written with the first change after it.
 */
export function persistedAsyncStore<Value>(
  key: string,
  initialValue: Value,
  { like = kindOf(initialValue) }: Kind = {}
): PersistedAsyncStore<Value> {
  const store = writable(initialValue);
  let timer: ReturnType<typeof setTimeout> | undefined;

  async function load(): Promise<void> {
    try {
      const stored = await getStorageItem<Value>(key);
      const usable = stored === null ? undefined : check(key, like, stored);
      if (usable !== undefined) store.update((current) => merge(usable, current) as Value);
    } catch (error) {
      report('getItem/merge', key, error);
    }
  }

  async function save(): Promise<boolean> {
    await loaded; // Otherwise it would replace what hasn't been read yet.
    clearTimeout(timer);
    try {
      await setStorageItem(key, get(store));
      return true;
    } catch (error) {
      report('setItem', key, error);
      return false;
    }
  }

  const loaded = hasWindow ? load() : Promise.resolve();
  if (hasWindow) {
    void loaded.then(() => {
      let isFirst = true; // The subscription begins with the value that was just loaded.
      store.subscribe(() => {
        if (isFirst) return void (isFirst = false);
        clearTimeout(timer);
        timer = setTimeout(() => void save(), 100);
      });
    });
  }

  return { ...store, loaded, save };
}

/*
 * Checks how both kinds of persisted stores stay in step with the browser's storage: what they
 * accept at the start, what they take from other tabs, when they write, and what remains when a
 * write fails. Each test has keys of its own, because a synchronous store lives on under its key
 * for the whole run of the file.
 */
import { get } from 'svelte/store';
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { getStorageItem, setStorageItem } from '../utils/storage.ts';
import { persistedAsyncStore, persistedSyncStore } from './persistedStore.ts';

beforeEach(() => void vi.spyOn(console, 'error').mockReturnValue());
// Also takes away the spies that make writing fail, which would otherwise break the tests that
// follow.
afterEach(() => vi.restoreAllMocks());

/** Another tab writes: the event follows some time after the value. */
function writeInOtherTab(key: string, value: unknown) {
  // The browser sends no storage event to the window that wrote, so the test sends it by hand.
  // Until the returned function is called, the value is stored but not announced.
  const newValue = JSON.stringify(value);
  localStorage.setItem(key, newValue);
  return () => window.dispatchEvent(new StorageEvent('storage', { key, newValue, storageArea: localStorage }));
}

describe('persistedSyncStore', () => {
  test.for([
    ['nothing', null, 'initial'],
    ['a value', '"stored"', 'stored'],
    ['null', 'null', 'initial'],
    ['what is no JSON', '{oops', 'initial'],
    ['a value of another kind', '{}', 'initial']
  ] as const)('begins with %s in the storage', ([title, text, expected]) => {
    if (text !== null) localStorage.setItem(title, text);
    expect(get(persistedSyncStore(title, 'initial'))).toBe(expected);
  });

  test('takes only records that hold what they must, and completes them, also from another tab', () => {
    // Only the third entry fits `like`: null and the text are no records, and 7 is no text.
    localStorage.setItem('records', '[null, {"id": 7}, {"id": "a"}, "text"]');
    const records = persistedSyncStore<{ id: string; name?: string }[]>('records', [], { like: [{ id: '' }] });
    expect(get(records)).toEqual([{ id: 'a' }]);

    records.completeWith((list) => list.map((record) => ({ name: 'Unknown', ...record })));
    expect(get(records)).toEqual([{ id: 'a', name: 'Unknown' }]);
    writeInOtherTab('records', [{ id: 'b' }])();
    // A record in place of the list has no usable part, so the store keeps what it had.
    writeInOtherTab('records', { id: 'c' })();
    expect(get(records)).toEqual([{ id: 'b', name: 'Unknown' }]);
  });

  test('two tabs lose nothing of each other', () => {
    const answers = persistedSyncStore<string[]>('answers', []);
    const announce = writeInOtherTab('answers', ['theirs']);
    // update() reads the storage first and finds "theirs". Without that, ["ours"] would overwrite
    // it.
    answers.update((list) => [...list, 'ours']); // Before the event arrives.
    expect(JSON.parse(localStorage.getItem('answers')!)).toEqual(['theirs', 'ours']);

    const write = vi.spyOn(localStorage, 'setItem');
    writeInOtherTab('answers', ['newer'])();
    expect(get(answers)).toEqual(['newer']);
    // A value taken from an event is published but not written back; that would make a second
    // call.
    expect(write).toHaveBeenCalledTimes(1); // The other tab's own.
    announce();
  });

  test('keeps every value while the storage is full', () => {
    const list = persistedSyncStore('full', [1]);
    list.set([1, 2]);
    const write = vi.spyOn(localStorage, 'setItem').mockImplementation(() => {
      throw new DOMException('full', 'QuotaExceededError');
    });
    list.update((values) => [...values, 3]);
    list.update((values) => [...values, 4]);
    // The second update finds "[1,2]", the text this store last wrote, and so does not take it for
    // news from another tab. The 3 survives in memory.
    expect([localStorage.getItem('full'), get(list)]).toEqual(['[1,2]', [1, 2, 3, 4]]);
    write.mockRestore();
    list.update((values) => [...values, 5]);
    expect(localStorage.getItem('full')).toBe('[1,2,3,4,5]');
  });

  test('is one store for each key, and resets to a value that nobody can have changed', () => {
    const store = persistedSyncStore<string[]>('shared', []);
    // The second initial value is ignored.
    expect(persistedSyncStore('shared', ['other'])).toBe(store);
    store.update((list) => {
      // Changes the list in place; reset() still gives an empty one, because the store works on
      // copies of its initial value.
      list.push('private');
      return list;
    });
    store.reset();
    expect(get(store)).toEqual([]);
  });
});

describe('persistedAsyncStore', () => {
  // Records are merged field by field, with memory winning: a stays 1 and b comes from the
  // storage. Lists are merged by id: 2 keeps its stored position but takes the new content, and an
  // entry without an id drops out. A stored plain value replaces the one in memory.
  test.for([
    ['objects', { a: 1 }, { a: 2, b: 3 }, { a: 1, b: 3 }],
    ['plain values', false, true, true],
    ['values of another kind', [], 'text', []],
    [
      'lists',
      [{ id: 2, is: 'new' }, { id: 4 }, 'no record'],
      [{ id: 1 }, { id: 2, is: 'old' }, { id: 3 }],
      [{ id: 1 }, { id: 2, is: 'new' }, { id: 3 }, { id: 4 }]
    ]
  ] as const)('takes stored %s in under what is in memory', async ([key, current, stored, expected]) => {
    // Stored before the store is created, since creating it starts the loading.
    await setStorageItem(key, stored);
    const store = persistedAsyncStore<unknown>(key, current);
    await store.loaded;
    expect(get(store)).toEqual(expected);
  });

  test('writes a burst of changes once, and only what came after loading', async () => {
    const store = persistedAsyncStore<{ id: number }[]>('burst', []);
    store.set([{ id: 0 }]);
    await store.loaded;
    // Longer than the 100 ms delay, so a write caused by the early change would have happened by
    // now.
    await new Promise((resolve) => setTimeout(resolve, 150));
    expect(await getStorageItem('burst')).toBeNull();

    const write = vi.spyOn(IDBObjectStore.prototype, 'put');
    // Each change restarts the delay, so only the last of the ten is written.
    for (let id = 1; id <= 10; id++) store.set([{ id }]);
    await vi.waitFor(async () => expect(await getStorageItem('burst')).toEqual([{ id: 10 }]));
    expect(write).toHaveBeenCalledTimes(1);
  });

  test('tells whether the values are stored', async () => {
    const store = persistedAsyncStore('saved', 1);
    expect(await store.save()).toBe(true);
    vi.spyOn(IDBObjectStore.prototype, 'put').mockImplementation(() => {
      throw new DOMException('full', 'QuotaExceededError');
    });
    store.set(2);
    expect(await store.save()).toBe(false);
    expect(get(store)).toBe(2);
  });
});

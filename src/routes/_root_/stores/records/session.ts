import { writable, type Writable } from 'svelte/store';

/* The time in which one person uses this device. With its end, everything of theirs must be gone. */

const forgetters = new Set<() => void>();
const personalStores = new Set<{ reset(): void }>();
let sessionNumber = 0;

/** Whoever keeps something of the signed-in person outside a store names here how to forget it. */
export function forgetAtSignOut(forget: () => void): void {
  forgetters.add(forget);
}

/** Marks a store as the signed-in person's: it is reset when they sign out. */
export function personal<Store extends { reset(): void }>(store: Store): Store {
  personalStores.add(store);
  return store;
}

/** A store of the signed-in person that lives in memory only. */
export function personalStore<Value>(initialValue: Value): Writable<Value> & { reset(): void } {
  const store = writable(structuredClone(initialValue));
  return personal({ ...store, reset: () => store.set(structuredClone(initialValue)) });
}

export function endSessionOfPerson(): void {
  sessionNumber++;
  for (const forget of forgetters) forget();
  // Last, when nothing that could fill them again is running any more.
  for (const store of personalStores) store.reset();
}

/** Tells later whether the person who uses the device now still does: whatever arrives for another one comes to nothing. */
export function rememberSession(): () => boolean {
  const remembered = sessionNumber;
  return () => remembered === sessionNumber;
}

/** Guards an answer that was asked for by one person and arrives when another one uses the device. */
export function guardSession(): () => void {
  const isSameSession = rememberSession();
  return () => {
    if (!isSameSession()) throw new Error('The person who asked has signed out.');
  };
}

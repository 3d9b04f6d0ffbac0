import { persistedSyncStore } from '#lib/multi/reimplement/persistedStore.ts';

/** Makes the stores of one group of settings, which the TV remembers as "stores.GROUP.NAME". */
export function settingsOf(group: string) {
  return <Value>(name: string, initial: Value, like?: unknown) =>
    persistedSyncStore(`stores.${group}.${name}`, initial, { like });
}

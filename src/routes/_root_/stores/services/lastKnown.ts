import { get, type Writable } from 'svelte/store';

/*
 * Lists that are read once show the last known records until the answer comes, and go on showing them when there is no
 * network. They must be the right person's.
 */

export function keepOnly<Kind>(list: Writable<Kind[]>, belongs: (record: Kind) => boolean): void {
  const records = get(list);
  if (!records.every(belongs)) list.set(records.filter(belongs));
}

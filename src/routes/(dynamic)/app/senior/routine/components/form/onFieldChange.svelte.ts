import { untrack } from 'svelte';

/** Calls back with the name of each field whose value changes. To be called while a component is made. */
export function onFieldChange<Values extends object>(getValues: () => Values, callback: (field: string) => void): void {
  for (const field of Object.keys(untrack(getValues)) as (keyof Values & string)[]) {
    $effect(() => {
      $state.snapshot(getValues()[field]); // Reads lists to the bottom.
      untrack(() => callback(field));
    });
  }
}

import { onMount } from 'svelte';
import { timeUnits } from '#lib/multi/utils/constants.ts';

/** Tells a component when it has stood so long that a spinner alone would look stuck. Call it while it is created. */
export function watchLongWait(): { readonly isLong: boolean } {
  const wait = $state({ isLong: false });
  onMount(() => {
    const timer = setTimeout(() => (wait.isLong = true), 10 * timeUnits.SECOND);
    return () => clearTimeout(timer);
  });
  return wait;
}

import { goto, type BeforeNavigate } from '$app/navigation';

/*
 * Every navigation inside the app passes this one gate. Pages and wrappers that may have to hold somebody back (unsaved
 * changes, a member without a role) register a refusal here. What all of them allow sets out 200 ms later, so that the
 * pressed button is seen to move; a newer navigation replaces one that still waits.
 */

/** Answers true to hold the navigation back; what happens instead is up to the one who refuses. */
export type Refusal = (target: URL, navigation: BeforeNavigate) => boolean;

const refusals = new Set<Refusal>();
const departureDelay = 200;
let waiting: ReturnType<typeof setTimeout> | undefined;
let isSettingOut = false;

/** Registers a refusal; returns the function that takes it back. */
export function refuseNavigation(refusal: Refusal): () => void {
  refusals.add(refusal);
  return () => refusals.delete(refusal);
}

/** For the layout's `beforeNavigate`. `redirect` may send the navigation elsewhere. */
export function handleNavigation(navigation: BeforeNavigate, redirect?: (target: URL) => string | undefined): void {
  const target = navigation.to?.url;
  // Leaving the app is never held back: the browser would ask "Leave site?".
  if (!target || navigation.willUnload) return;
  if (isSettingOut) {
    isSettingOut = false;
    return;
  }
  clearTimeout(waiting);
  for (const refusal of refusals) {
    if (refusal(target, navigation)) {
      navigation.cancel();
      return;
    }
  }
  const elsewhere = redirect?.(target);
  if (elsewhere) {
    navigation.cancel();
    setOut(elsewhere, true);
  } else if (navigation.type !== 'popstate') {
    navigation.cancel();
    waiting = setTimeout(() => setOut(target.href), departureDelay);
  }
}

function setOut(address: string, replaceState = false): void {
  isSettingOut = true;
  // A navigation that is overtaken by a newer one rejects; the newer one is what the user wants.
  goto(address, { replaceState }).catch(() => {});
}

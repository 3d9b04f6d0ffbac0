import { goto, preloadCode, type BeforeNavigate } from '$app/navigation';
import { match } from '$app/paths';
import { requireOnline } from '#stores/services/network.ts';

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
/** Numbers the navigations: the newest one wins, however long its page takes to arrive. */
let newest = 0;
/** The address that has passed the gate and is on its way. */
let underWay: string | undefined;

/** Registers a refusal; returns the function that takes it back. */
export function refuseNavigation(refusal: Refusal): () => void {
  refusals.add(refusal);
  return () => refusals.delete(refusal);
}

/** For the layout's `beforeNavigate`. `redirect` may send the navigation elsewhere. */
export function handleNavigation(navigation: BeforeNavigate, redirect?: (target: URL) => string | undefined): void {
  const target = navigation.to?.url;
  // Leaving the app is never held back: the browser would ask "Leave site?".
  if (!target || navigation.willUnload || target.href === underWay) return;
  clearTimeout(waiting);
  const turn = ++newest;
  for (const refusal of refusals) {
    if (refusal(target, navigation)) {
      navigation.cancel();
      return;
    }
  }
  const elsewhere = redirect?.(target);
  if (!elsewhere && navigation.type === 'popstate') return;
  navigation.cancel();
  // A step in the history is taken back first; only then does the address to replace show again.
  waiting = setTimeout(async () => {
    const { href, pathname } = new URL(elsewhere ?? target, location.href);
    if ((await isAtHand(pathname, href)) && turn === newest) await setOut(href, !!elsewhere);
  }, departureDelay);
}

/** Setting out for a page whose code can't be fetched would end on an empty screen. */
async function isAtHand(pathname: string, href: string): Promise<boolean> {
  try {
    const route = await match(pathname as `/${string}`);
    if (route) await preloadCode(route.id);
    return true;
  } catch {
    // With a network it is a new release that has replaced the code.
    if (requireOnline('open this page')) location.href = href;
    return false;
  }
}

async function setOut(address: string, replace: boolean): Promise<void> {
  const { href } = new URL(address, location.href);
  underWay = href;
  try {
    await goto(href, { replace });
  } catch {
    // Overtaken by a newer navigation, which is what the user wants.
  } finally {
    if (underWay === href) underWay = undefined;
  }
}

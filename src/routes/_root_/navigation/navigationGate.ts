import { onMount } from 'svelte';
import { get } from 'svelte/store';
import { on } from 'svelte/events';
import { afterNavigate, beforeNavigate, goto, preloadCode, type BeforeNavigate } from '$app/navigation';
import { match } from '$app/paths';
import { page } from '$app/state';
import { isTvDevice } from '#lib/app-template/stores/model.ts';
import { activeDialogIds } from '#lib/multi/stores/dialog.ts';
import { isNative } from '#lib/multi/utils/native.ts';
import { isLoggedIn } from '#stores/records/declarations.ts';
import { requireOnline } from '#stores/services/network.ts';
import {
  addSpareEntry,
  awaitStep,
  extendTrail,
  handBackToDialog,
  handleSpareStep,
  leaveSpareEntry,
  readTrail
} from './browserHistory.ts';
import { isPageFor, paths } from './paths.ts';

/*
 * Every navigation inside the app passes this one gate. Pages and wrappers that may have to hold somebody back (unsaved
 * changes, a member without a role) register a refusal here. What all of them allow sets out 200 ms later, so that the
 * pressed button is seen to move; a newer navigation replaces one that still waits.
 *
 * Links and `goto` add an entry to the history; the router doesn't tell the gate of `goto`'s options. A page that Back
 * shall not return to is left by `forwardTo`.
 */

/** Answers true to hold the navigation back; what happens instead is up to the one who refuses. */
export type Refusal = (target: URL) => boolean;

const refusals = new Set<Refusal>();
const departureDelay = 200;
let waiting: ReturnType<typeof setTimeout> | undefined;
/** Numbers the navigations: the newest one wins, however long its page takes to arrive. */
let newest = 0;
/** The address that has passed the gate and is on its way. */
let underWay: string | undefined;
/** The next step in the history is the gate's own. */
let isStepping = false;
/** The browser takes a step before it asks. Until a cancelled one is taken back, the history stands elsewhere. */
let takingBack: Promise<unknown> | undefined;

/** Registers a refusal; returns the function that takes it back. */
export function refuseNavigation(refusal: Refusal): () => void {
  refusals.add(refusal);
  return () => refusals.delete(refusal);
}

/** Leaves this page for good: Back won't return to it. For pages that forward, finished forms and back buttons. */
export function forwardTo(address: string): void {
  const target = new URL(address, location.href);
  if (target.href !== underWay && admit(target)) depart(target, true);
}

/** For the layout around all pages, while it is created. */
export function initializeGate(): void {
  beforeNavigate(handleNavigation);
  afterNavigate(addSpareEntry);
  onMount(() => on(window, 'popstate', handleSpareStep));
  onMount(() => activeDialogIds.subscribe(() => !underWay && addSpareEntry()));
}

function handleNavigation(navigation: BeforeNavigate): void {
  const target = navigation.to?.url;
  // Leaving the app is never held back: the browser would ask "Leave site?".
  if (!target || navigation.willUnload) return;
  if (navigation.type === 'popstate') {
    if (!holdStep(target, navigation.delta)) return;
    navigation.cancel();
    takingBack = awaitStep();
  } else if (target.href !== underWay) {
    navigation.cancel();
    if (admit(target)) depart(target, false);
  }
}

/** Answers true when a step in the history shall not take place as it is. */
function holdStep(target: URL, delta: number): boolean {
  if (isStepping) return (isStepping = false);
  if (handBackToDialog() || !admit(target)) return true;
  if (!isOpenNow(target.href) && isOpenNow(page.url.href) && readTrail().length + delta >= 0) {
    if (delta < 0) later(() => skipBack(delta));
    return true;
  }
  if (!findDetour(target)) return false;
  depart(target, true);
  return true;
}

function admit(target: URL): boolean {
  clearTimeout(waiting);
  newest++;
  return ![...refusals].some((refusal) => refusal(target));
}

/** The public start page is for browsers. */
function findDetour({ pathname }: URL): URL | undefined {
  if (isNative && pathname === paths.start) return new URL(get(isTvDevice) ? paths.tv : paths.members, location.href);
}

const isOpenNow = (address: string) => isPageFor(get(isLoggedIn) ? 'member' : 'visitor', new URL(address).pathname);

function later(move: (isWanted: () => boolean) => Promise<void>): void {
  const turn = newest;
  waiting = setTimeout(async () => {
    await takingBack;
    if (turn === newest) await move(() => turn === newest);
  }, departureDelay);
}

function depart(target: URL, replace: boolean): void {
  const detour = findDetour(target);
  const { href, pathname } = detour ?? target;
  later(async (isWanted) => {
    if ((await isAtHand(pathname, href)) && isWanted()) await setOut(href, replace || !!detour);
  });
}

/** Back passes over the pages from before a sign-in or a sign-out, and out of the app when there are no others. */
async function skipBack(delta: number): Promise<void> {
  const here = location.href;
  const trail = readTrail();
  const index = trail
    .slice(0, trail.length + delta)
    .map(isOpenNow)
    .lastIndexOf(true);
  const turn = newest;
  let hasLeft = false;
  const stopWatching = on(window, 'beforeunload', () => (hasLeft = true));
  const hasArrived = await step(index - trail.length);
  stopWatching();
  if (hasArrived || hasLeft || turn !== newest) return;
  // The visit began with the app. This page becomes its first, so that the next Back is the system's.
  if (await step(-trail.length)) forwardTo(here);
}

async function step(delta: number): Promise<boolean> {
  isStepping = true;
  history.go(delta);
  const hasArrived = await awaitStep();
  if (!hasArrived) isStepping = false;
  return hasArrived;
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

async function setOut(href: string, isForGood: boolean): Promise<void> {
  underWay = href;
  try {
    await leaveSpareEntry();
    // The same page twice in a row would make one Back do nothing.
    const isHere = href === location.href;
    if (isForGood && !isHere && href === readTrail().at(-1) && (await step(-1))) return;
    const replace = isForGood || isHere;
    await goto(href, { replace, state: { trail: replace ? readTrail() : extendTrail() }, persistState: true });
  } catch {
    // Overtaken by a newer navigation, which is what the user wants.
  } finally {
    if (underWay === href) underWay = undefined;
  }
}

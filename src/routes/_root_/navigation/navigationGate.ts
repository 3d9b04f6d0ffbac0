import { onMount, untrack } from 'svelte';
import { get } from 'svelte/store';
import { on } from 'svelte/events';
import { afterNavigate, beforeNavigate, goto, preloadCode, type BeforeNavigate } from '$app/navigation';
import { match } from '$app/paths';
import { page } from '$app/state';
import { isTvDevice } from '#lib/app-template/stores/model.ts';
import { activeDialogIds } from '#lib/multi/stores/dialog.ts';
import { timeUnits } from '#lib/multi/utils/constants.ts';
import { isNative } from '#lib/multi/utils/native.ts';
import { delay } from '#lib/multi/utils/time.ts';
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
 * shall not return to is left by `forwardTo`, or by `leaveFor`, which tells when the next page has come.
 *
 * Back closes the newest dialog; else it lets an editor ask; else it passes over the pages from before a sign-in or a
 * sign-out; and when nothing lies behind, it leaves the app.
 */

/** Answers true to hold the navigation back; what happens instead is up to the one who refuses. */
export type Refusal = (target: URL) => boolean;

const refusals = new Set<Refusal>();
const departureDelay = 200;
const longestLoad = 10 * timeUnits.SECOND;
/** Numbers the navigations: the newest one wins, however long its page takes to arrive. */
let newest = 0;
/** The address that has passed the gate and is on its way. */
let underWay: string | undefined;
/** The page that somebody leaves for, and the answer for all who wait for it. */
let leaving: { href: string; arrival: Promise<boolean> } | undefined;
/** The next step in the history is the gate's own. */
let isStepping = false;
/** The browser takes a step before it asks. Until a cancelled one is taken back, the history stands elsewhere. */
let takingBack: Promise<unknown> | undefined;
/** Told when a page has come. A step in the history is done earlier, with the former page still on the screen. */
let handleArrival = () => {};

/** Registers a refusal; returns the function that takes it back. */
export function refuseNavigation(refusal: Refusal): () => void {
  refusals.add(refusal);
  return () => refusals.delete(refusal);
}

/**
 * Leaves this page for good: Back won't return to it. Answers whether the next page has come; until then a finished form
 * stays busy, as a second press must not register twice.
 */
export async function leaveFor(address: string): Promise<boolean> {
  const target = new URL(address, location.href);
  const { href } = target;
  if (leaving?.href === href) return leaving.arrival;
  if (href === underWay) return true;
  if (!admit(target)) return false;
  const departure = { href, arrival: depart(target, true) };
  leaving = departure;
  const hasArrived = await departure.arrival;
  if (leaving === departure) leaving = undefined;
  return hasArrived;
}

/** The same for whoever doesn't wait: pages that forward and back buttons. */
export const forwardTo = (address: string): void => void leaveFor(address);

/** For the layout around all pages, while it is created. */
export function initializeGate(): void {
  beforeNavigate(handleNavigation);
  afterNavigate(() => {
    handleArrival();
    addSpareEntry();
  });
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
    if (admit(target)) void depart(target, false);
  }
}

/** Answers true when a step in the history shall not take place as it is. */
function holdStep(target: URL, delta: number): boolean {
  if (isStepping) return (isStepping = false);
  if (handBackToDialog() || !admit(target)) return true;
  if (!isOpenNow(target.href) && isOpenNow(page.url.href) && readTrail().length + delta >= 0) {
    if (delta < 0) void skipBack(delta);
    return true;
  }
  if (!findDetour(target)) return false;
  void depart(target, true);
  return true;
}

function admit(target: URL): boolean {
  newest++;
  leaving = undefined;
  // An effect that forwards must not run again because of what they read.
  return untrack(() => ![...refusals].some((refusal) => refusal(target)));
}

/** The public start page is for browsers. */
function findDetour({ pathname }: URL): URL | undefined {
  if (isNative && pathname === paths.start) return new URL(get(isTvDevice) ? paths.tv : paths.members, location.href);
}

const isOpenNow = (address: string) => isPageFor(get(isLoggedIn) ? 'member' : 'visitor', new URL(address).pathname);

/** Ends when it is time to set out. Tells from then on whether no newer navigation has come in between. */
async function awaitDeparture(): Promise<() => boolean> {
  const turn = newest;
  await delay(departureDelay);
  await takingBack;
  return () => turn === newest;
}

/** False when it was overtaken, or the page's code can't be fetched. */
async function depart(target: URL, replace: boolean): Promise<boolean> {
  const isWanted = await awaitDeparture();
  if (!isWanted()) return false;
  const detour = findDetour(target);
  const { href, pathname } = detour ?? target;
  return (await isAtHand(pathname, href)) && isWanted() && setOut(href, replace || !!detour);
}

/** Back passes over the pages from before a sign-in or a sign-out, and out of the app when there are no others. */
async function skipBack(delta: number): Promise<void> {
  const isWanted = await awaitDeparture();
  if (!isWanted()) return;
  const here = location.href;
  const trail = readTrail();
  const index = trail
    .slice(0, trail.length + delta)
    .map(isOpenNow)
    .lastIndexOf(true);
  let hasLeft = false;
  const stopWatching = on(window, 'beforeunload', () => (hasLeft = true));
  const hasArrived = await step(index - trail.length);
  stopWatching();
  if (hasArrived || hasLeft || !isWanted()) return;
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
    if (!requireOnline('open this page')) return false;
    location.href = href;
    await delay(longestLoad); // This page goes in that time, and nothing on it should come to life before.
    return false;
  }
}

async function setOut(href: string, isForGood: boolean): Promise<boolean> {
  underWay = href;
  try {
    await leaveSpareEntry();
    // The same page twice in a row would make one Back do nothing.
    const isHere = href === location.href;
    const arrival = new Promise<void>((resolve) => (handleArrival = resolve));
    if (isForGood && !isHere && href === readTrail().at(-1) && (await step(-1))) {
      await arrival;
    } else {
      const replace = isForGood || isHere;
      await goto(href, { replace, state: { trail: replace ? readTrail() : extendTrail() }, persistState: true });
    }
    return location.href === href; // The router's promise also ends when a newer one has overtaken it.
  } catch {
    return false; // Overtaken by a newer navigation, which is what the user wants.
  } finally {
    if (underWay === href) underWay = undefined;
  }
}

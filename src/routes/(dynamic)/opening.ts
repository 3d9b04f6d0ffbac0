// What happens between the arrival of the code and the services, which start the app itself (startUp.ts). A member's
// records are several questions away, so the questions go first, then the page is drawn, and the services come last:
//
// 1. `fetchMemberCode`: (dynamic)/+layout.svelte, as soon as its code is there.
// 2. `askBeforeDrawing`: app/+layout.ts, before any page for members.
// 3. `uncoverWhileDrawing`: the dashboard's and the sign-in's +page.ts, which are opened most.
// 4. `welcomeMember` or `welcomeVisitor`: (dynamic)/+layout.svelte, once the page is drawn.
// 5. `loadServices`: the same, last.
import type { Component } from 'svelte';
import { get } from 'svelte/store';
import { isTvDevice } from '#lib/app-template/stores/model.ts';
import { areTextsAtHand } from '#lib/multi/stores/string.ts';
import { inStartTime, removeBootLoader, startRemovingBootLoader } from '#lib/multi/utils/boot.ts';
import { timeUnits } from '#lib/multi/utils/constants.ts';
import { isNative } from '#lib/multi/utils/native.ts';
import { delay } from '#lib/multi/utils/time.ts';
import { activeSeniorProfileId, isLoggedIn, user } from '#stores/records/declarations.ts';
import { letSessionSetOut, loadAuth, loadFirestore } from '#stores/services/backend.ts';

/** No page stays undrawn any longer for a session that is slow to be confirmed. */
const longestHeadStart = 700;
const pauseBetweenTries = 5 * timeUnits.SECOND;

const importServices = () => import('./components/Services.svelte');
/** A TV only passes by, and signs in under a name of its own. */
const isMember = () => get(isLoggedIn) && !get(isTvDevice);

let fetchingDatabase: Promise<unknown> | undefined;
let handOver: (() => void) | undefined;
let hasHandedOver = false;
/** The stored sign-in has ended meanwhile, so the page that was asked for is not to be seen. */
let isSessionOver = false;

/** Sets out for the code that a member needs, the most urgent first. What fails is asked for again by its user. */
export function fetchMemberCode(): void {
  if (!isMember()) return;
  fetchingDatabase = letSessionSetOut()
    .then(loadFirestore)
    .catch(() => {});
  fetchingDatabase.then(importServices).catch(() => {});
}

async function awaitFirstQuestion(): Promise<void> {
  const [service] = await Promise.all([loadAuth(), fetchingDatabase]);
  await service?.auth.authStateReady();
  isSessionOver = service?.auth.currentUser?.uid !== get(user)?.uid;
  await delay(20); // The database takes a few turns to send it.
}

/** Opens the line to the database before a member's first page is drawn, so that the answers travel meanwhile. */
export async function askBeforeDrawing(syncFirstRecords: () => () => void): Promise<void> {
  if (!isMember() || handOver || hasHandedOver) return;
  handOver = syncFirstRecords();
  // Listeners that lack the database's code try again by themselves.
  await Promise.race([awaitFirstQuestion().catch(() => {}), delay(longestHeadStart)]);
}

/**
 * A device keeps its loader until the start is over: App Lock may have to cover the page. So does a caregiver who was
 * managing a senior: only the services find out whether they still may.
 */
const mayUncover = () => !isNative && !isSessionOver && !get(activeSeniorProfileId) && areTextsAtHand();

/** For a page whose code is there and that won't forward: it is drawn while the loader fades. */
export async function uncoverWhileDrawing(): Promise<void> {
  if (mayUncover()) await startRemovingBootLoader();
}

/** Until a member's page can be read, the processor belongs to it and its first answers. */
export async function welcomeMember(): Promise<void> {
  if (mayUncover()) await removeBootLoader();
}

/** Who only visits waits for nothing but another language's texts. */
export async function welcomeVisitor(): Promise<void> {
  try {
    if (!areTextsAtHand()) {
      const { initializeMultiConfigStore } = await import('#lib/multi/stores/language.ts');
      await inStartTime(initializeMultiConfigStore());
    }
  } catch {
    // The network broke off. The page is read in English until the services have come.
  }
  // Until the page can be read, the line belongs to its letters and pictures.
  await removeBootLoader();
}

/** Whether the site answers at this moment. */
const isSiteInReach = () =>
  Promise.race([
    fetch('/_app/version.json', { cache: 'no-store' }).then(
      ({ ok }) => ok,
      () => false
    ),
    delay(pauseBetweenTries)
  ]);

const wasReloaded = () =>
  (performance.getEntriesByType('navigation') as PerformanceNavigationTiming[])[0]?.type === 'reload';

/** The break has cost the page other files too. What somebody has typed is worth more than those. */
function reloadUnlessTyping(): void {
  const fields = document.querySelectorAll<HTMLInputElement>('input, textarea');
  if ([...fields].every(({ value, defaultValue }) => value === defaultValue)) location.reload();
}

/** Without the services nothing rings, however well the page looks. So this never gives up. */
export async function loadServices(): Promise<Component> {
  await inStartTime(fetchingDatabase);
  for (let triesInVain = 0; ; await delay(pauseBetweenTries)) {
    try {
      const { default: Services } = await importServices();
      window.removeEventListener('online', reloadUnlessTyping);
      if (!hasHandedOver) handOver?.();
      hasHandedOver = true;
      return Services;
    } catch {
      // The network broke off meanwhile. The page can be read.
      window.addEventListener('online', reloadUnlessTyping);
      await removeBootLoader();
      // If it isn't the line, a new release has replaced the file, or the browser never asks again for one that it once
      // failed to get: Firefox doesn't. Then only a fresh start helps. The next one leaves a minute to read the page.
      triesInVain = (await isSiteInReach()) ? triesInVain + 1 : 0;
      if (triesInVain === 3 && !wasReloaded()) location.reload();
      if (triesInVain >= 12) reloadUnlessTyping();
    }
  }
}

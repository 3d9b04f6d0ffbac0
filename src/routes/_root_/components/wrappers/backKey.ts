import { get } from 'svelte/store';
import { Essentials } from '#lib/app-template/plugins/essentials.ts';
import { closeNewestDialog } from '#lib/multi/stores/dialog.ts';
import { delay } from '#lib/multi/utils/time.ts';
import { forwardTo } from '#navigation/navigationGate.ts';
import { paths } from '#navigation/paths.ts';
import { backDestination, routes } from '#navigation/routes.ts';
import { appLock } from './appLock.svelte.ts';

const hubPages: string[] = [
  paths.vitals,
  paths.routines,
  paths.care,
  paths.settings,
  paths.activity,
  paths.notes,
  paths.reports
];
const exitPages: string[] = [paths.dashboard, paths.members, paths.start];

/** Closes the newest dialog or popup, else leads out of the page, else puts the app into the background. */
export async function handleBackKey(): Promise<void> {
  if (appLock.isShown) return Essentials.sendToBackground();
  await delay(100); // What the key has just closed by itself takes its name off the list first.
  if (closeNewestDialog()) return;
  const { pathname } = location;
  if (get(routes).isMobileShowBackButton) return forwardTo(get(backDestination));
  if (hubPages.includes(pathname)) return forwardTo(paths.dashboard);
  if (exitPages.includes(pathname)) return Essentials.sendToBackground();
  history.back();
  await delay(500);
  // There was nothing to go back to.
  if (location.pathname === pathname) forwardTo(paths.dashboard);
}

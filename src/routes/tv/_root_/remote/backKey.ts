import { get } from 'svelte/store';
import { goto } from '$app/navigation';
import { Essentials } from '#lib/app-template/plugins/essentials.ts';
import { closeNewestDialog } from '#lib/multi/stores/dialog.ts';
import { focusContainerElement, focusElement } from '#lib/multi/utils/focus.ts';
import { delay } from '#lib/multi/utils/time.ts';
import { paths } from '#navigation/paths.ts';
import { isSideBarExpanded } from '../stores/frame.ts';
import { isScreenSaverVisible, lastUserInteractionTimestamp, steadyNow } from '../stores/screensaver.ts';

/** Where the TV is when nobody wants anything of it: Back leaves the app from there. */
const homePages: string[] = [paths.tv, paths.tvDashboard];

/**
 * Goes where the focused control says (`data-back-goto`, `data-back-focus-id`, `data-back-container-focus-id`), else out
 * of the side bar, the newest dialog, the page, and at last the app.
 */
export async function handleBackKey(): Promise<void> {
  await delay(100); // What the key has just closed by itself takes its name off the list first.
  lastUserInteractionTimestamp.set(steadyNow());
  isScreenSaverVisible.set(false);

  const { backGoto, backFocusId, backContainerFocusId } = (document.activeElement as HTMLElement | null)?.dataset ?? {};
  if (backGoto) await goto(backGoto);
  if (backFocusId) return focusElement({ focusId: backFocusId });
  if (backContainerFocusId) return focusContainerElement({ containerFocusId: backContainerFocusId });
  if (backGoto) return;

  const { pathname, href } = location;
  // A senior's page leads Back into the side bar, so out of it the way can't lead to the page again.
  if (get(isSideBarExpanded) && pathname !== paths.tvDashboard) {
    const containerFocusId = pathname.startsWith(paths.tvOptions) ? 'container-option-sidebar' : 'container-page';
    return focusContainerElement({ containerFocusId });
  }
  if (closeNewestDialog()) return;
  if (homePages.includes(pathname)) return Essentials.sendToBackground();

  history.back();
  await delay(500);
  // There was nothing to go back to.
  if (location.href === href) await goto(paths.tv);
}

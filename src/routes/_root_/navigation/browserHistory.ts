import { get } from 'svelte/store';
import { page } from '$app/state';
import { activeDialogIds, closeNewestDialog } from '#lib/multi/stores/dialog.ts';
import { isNative } from '#lib/multi/utils/native.ts';

/* What the gate needs to know of the browser's history, which tells neither what lies behind nor when a step is done. */

/** Browsers forget older entries. */
const longestTrail = 40;
/** A step that has not arrived by then had nowhere to go. */
const longestStep = 1000;

/** The addresses of the app that lie behind this page, oldest first. Each entry of the history carries its own. */
export const readTrail = (): string[] => page.state.trail ?? [];

export const extendTrail = (): string[] => [...readTrail(), location.href].slice(-longestTrail);

/** Whether the step that was just asked for has taken place. */
export function awaitStep(): Promise<boolean> {
  return new Promise((resolve) => {
    const end = (event?: Event) => {
      clearTimeout(timer);
      window.removeEventListener('popstate', end);
      resolve(!!event);
    };
    const timer = setTimeout(end, longestStep);
    window.addEventListener('popstate', end);
  });
}

/** Back belongs to the newest dialog; false when none is open. A stray swipe must not put an alarm away unanswered. */
export const handBackToDialog = () => get(activeDialogIds).includes('dialog-alert-overlay') || closeNewestDialog();

/*
 * On the first page of a visit, Back leaves the app without a word. So a dialog there stands on a spare entry: a copy of
 * the page's own, which the router takes for the same one.
 */

/** The address of the spare entry while it is the current one. */
let spare: string | undefined;

export function addSpareEntry(): void {
  // A device's back key never reaches the history while a dialog is open.
  if (isNative || spare || readTrail().length || !get(activeDialogIds).length) return;
  spare = location.href;
  // Past the router, which watches `history.pushState`.
  History.prototype.pushState.call(history, { ...history.state, isSpare: true }, '');
}

export async function leaveSpareEntry(): Promise<void> {
  if (!spare) return;
  spare = undefined;
  history.back();
  await awaitStep();
}

/** For `popstate`. */
export function handleSpareStep({ state }: PopStateEvent): void {
  if (state?.isSpare) {
    // Forward has found one that is no longer needed.
    if (!spare) history.back();
  } else if (spare !== location.href) {
    spare = undefined;
  } else if (get(activeDialogIds).length) {
    history.forward();
    handBackToDialog();
  } else {
    spare = undefined;
    history.back();
  }
}

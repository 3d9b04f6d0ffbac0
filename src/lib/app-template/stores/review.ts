import { derived, get } from 'svelte/store';
import { PUBLIC_APP_CODE } from '$app/env/public';
import { persistedSyncStore } from '#lib/multi/reimplement/persistedStore.ts';
import { activeDialogIds } from '#lib/multi/stores/dialog.ts';
import { eventBus } from '#lib/multi/stores/eventBus.ts';
import { isGooglePlayBuild } from '#lib/multi/utils/build.ts';
import { errorReporter } from '#lib/multi/utils/clientError.ts';
import { Essentials } from '../plugins/essentials.ts';
import { InAppReview } from '../plugins/published.ts';
import { hasAlreadyReviewed } from './model.ts';
import { sideloadedAppVersion } from './sideloadedVersion.ts';

const clientError = errorReporter('src/lib/app-template/stores/review');

export const dontShowAgain = persistedSyncStore('dialog.review.dontShowAgain:v1', false);
export const actionSuccessCounter = persistedSyncStore('dialog.review.actionSuccessCounter:v1', 0);
/** Whoever has met a failure is not asked. */
export const actionFailureCounter = persistedSyncStore('dialog.review.actionFailureCounter:v1', 0);
export const nextReviewDate = persistedSyncStore('dialog.review.nextReviewDate:v1', 0);

const usualThreshold = 5;
const promptDelay = 3000;

const isPromptDue = derived(
  [dontShowAgain, actionSuccessCounter, actionFailureCounter, nextReviewDate, sideloadedAppVersion, activeDialogIds],
  ([isUnwanted, successes, failures, nextDate, newest, openDialogs]) => {
    const threshold = Math.max(newest?.reviewTriggerSuccessCount ?? 0, 0) || usualThreshold;
    return !isUnwanted && failures === 0 && successes >= threshold && Date.now() >= nextDate && !openDialogs.length;
  }
);

let hasPrompted = false;

/** In the store's build, asks for a rating when enough has gone well: once a visit, and never over another dialog. */
export function syncReviewPrompt(): () => void {
  if (!isGooglePlayBuild) return () => {};
  let timer: ReturnType<typeof setTimeout> | undefined;

  function prompt(): void {
    hasPrompted = true;
    eventBus.emit('controlDialogReview', { isOpen: true });
  }

  const stop = isPromptDue.subscribe((isDue) => {
    clearTimeout(timer);
    if (isDue && !hasPrompted) timer = setTimeout(prompt, promptDelay);
  });
  return () => {
    stop();
    clearTimeout(timer);
  };
}

/** The system's own rating sheet shows only once; later the way leads to the store's page. Never throws. */
export async function reviewApp(): Promise<void> {
  if (get(hasAlreadyReviewed)) {
    Essentials.openAppOnGooglePlay({ appCode: PUBLIC_APP_CODE }).catch(() => {}); // A device without the store.
    return;
  }
  try {
    await InAppReview.requestReview();
    hasAlreadyReviewed.set(true);
  } catch (error) {
    clientError(error, 'reviewApp', 'REVIEW_APP', { showErrorDialog: true });
  }
}

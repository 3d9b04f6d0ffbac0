/*
 * Moves the review counters under fake timers and counts the events that ask for a rating.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { activeDialogIds } from '#lib/multi/stores/dialog.ts';
import { eventBus } from '#lib/multi/stores/eventBus.ts';
import { actionFailureCounter, actionSuccessCounter, syncReviewPrompt } from './review.ts';

// Without this flag syncReviewPrompt returns before it subscribes, and no prompt could come.
vi.mock('#lib/multi/utils/build.ts', async (original) => ({ ...(await original<object>()), isGooglePlayBuild: true }));

test('asks for a rating after five successes, if nothing fails meanwhile, and once a visit', () => {
  vi.useFakeTimers();
  const prompt = vi.fn();
  eventBus.on('controlDialogReview', prompt);
  onTestFinished(syncReviewPrompt());

  actionSuccessCounter.set(4);
  vi.advanceTimersByTime(10_000);
  actionSuccessCounter.set(5);
  // Two of the three seconds pass, then the failure clears the waiting timer.
  vi.advanceTimersByTime(2000);
  actionFailureCounter.set(1);
  vi.advanceTimersByTime(10_000);
  expect(prompt).not.toHaveBeenCalled();

  actionFailureCounter.set(0);
  vi.advanceTimersByTime(3000);
  // Closing the dialog makes the prompt due again; only the memory of the first one prevents a
  // second.
  activeDialogIds.set(['dialog-review']);
  activeDialogIds.set([]);
  vi.advanceTimersByTime(10_000);
  expect(prompt).toHaveBeenCalledOnce();
});

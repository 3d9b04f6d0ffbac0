/*
 * Checks that a question with the same title is queued once, and may be asked again while the
 * earlier dialog is closing.
 */
import { get } from 'svelte/store';
import { expect, test, vi } from 'vitest';
import { createDeleteDialog, createToviraWarningDialog, dialogs, removeDialog } from './dialog.ts';

test('asks the same question only once until its dialog is closing', () => {
  vi.useFakeTimers();
  // An undefined title falls back to the default, so the next two calls count as repeats, even the
  // one of another type.
  createDeleteDialog({ title: undefined, description: 'first' });
  createDeleteDialog({ title: 'Delete Confirmation' });
  createToviraWarningDialog({ title: 'Delete Confirmation', recommendation: 'Wait' });
  expect(get(dialogs)).toMatchObject([{ type: 'delete', title: 'Delete Confirmation', description: 'first' }]);

  removeDialog(get(dialogs)[0]!.id);
  createToviraWarningDialog({ title: 'Delete Confirmation', recommendation: 'Wait' });
  expect(get(dialogs).map((dialog) => dialog.isRemoved)).toEqual([true, false]);
  // The closing time, after which the removed dialog leaves the queue.
  vi.advanceTimersByTime(300);
  expect(get(dialogs)).toMatchObject([{ type: 'tovira-warning', confirmationDialog: { warningMessage: 'Wait' } }]);
});

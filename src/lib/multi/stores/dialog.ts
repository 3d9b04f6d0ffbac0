import { get, writable } from 'svelte/store';
import { errorReporter } from '../utils/clientError.ts';
import { dialogs, enqueue, enqueueInfo, enqueueOnce, type QueuedDialog } from './dialogQueue.ts';
import { eventBus } from './eventBus.ts';

export { dialogs, type QueuedDialog };

type Options<Field extends keyof QueuedDialog> = Partial<Pick<QueuedDialog, Field>>;
type ConfirmationDialogOptions = Options<
  | 'title'
  | 'description'
  | 'confirmationDialog'
  | 'persist'
  | 'isTitleVisible'
  | 'titleClass'
  | 'dialogClass'
  | 'reverseButtons'
  | 'showToast'
  | 'callback'
  | 'cancelCallback'
  | 'destroyCallback'
>;
type DeleteDialogOptions = Options<
  'title' | 'description' | 'deleteDialog' | 'persist' | 'isTitleVisible' | 'titleClass' | 'callback' | 'cancelCallback'
>;
type InfoDialogOptions = Options<
  | 'title'
  | 'description'
  | 'infoDialog'
  | 'persist'
  | 'isLocked'
  | 'titleClass'
  | 'dialogClass'
  | 'reverseButtons'
  | 'showToast'
  | 'callback'
  | 'destroyCallback'
>;
interface WarningDialogOptions {
  title?: string;
  description?: string;
  recommendation?: string;
  buttonMessage?: string;
  callback?: () => unknown;
}

const clientError = errorReporter('src/lib/multi/stores/dialog');

/** The dialogs that are open now, newest first: the back key closes the first one. */
export const activeDialogIds = writable<string[]>([]);
/** Long operations that are running. */
export const loadingDialogIds = writable<string[]>([]);

/** How long a closed dialog stays in the queue, for its closing animation. */
const closingTime = 300;

function attempt<Result>(functionName: string, params: object, work: () => Result): Result {
  try {
    return work();
  } catch (error) {
    const actionCommand = functionName.replace(/[A-Z]/g, '_$&').toUpperCase();
    throw clientError(error, functionName, actionCommand, { params: { ...params } });
  }
}

export function createConfirmationDialog(options: ConfirmationDialogOptions): void {
  attempt('createConfirmationDialog', options, () =>
    enqueue(
      { type: 'confirmation', title: 'Confirmation', persist: true, isTitleVisible: true, showToast: false },
      options
    )
  );
}

/** For what is no deletion, yet must not happen by a press too many: "No" has the focus. Gives its id for `closeDialogById`. */
export function createToviraConfirmationDialog(options: ConfirmationDialogOptions): string | undefined {
  return attempt('createToviraConfirmationDialog', options, () =>
    enqueueOnce({ type: 'tovira-confirmation', title: 'Confirmation', persist: true }, options)
  );
}

export function createDeleteDialog(options: DeleteDialogOptions): void {
  attempt('createDeleteDialog', options, () =>
    enqueueOnce({ type: 'delete', title: 'Delete Confirmation', persist: true, isTitleVisible: true }, options)
  );
}

export function createToviraDeleteDialog(options: DeleteDialogOptions): void {
  attempt('createToviraDeleteDialog', options, () =>
    enqueueOnce({ type: 'tovira-delete', title: 'Delete Confirmation', persist: true, isTitleVisible: true }, options)
  );
}

export function createToviraWarningDialog(options: WarningDialogOptions): void {
  const { recommendation, buttonMessage, ...rest } = options;
  attempt('createToviraWarningDialog', options, () =>
    enqueueOnce(
      {
        type: 'tovira-warning',
        title: 'Warning',
        confirmationDialog: { warningMessage: recommendation, continueButtonMessage: buttonMessage },
        persist: false
      },
      rest
    )
  );
}

export function createInfoDialog(options: InfoDialogOptions): void {
  attempt('createInfoDialog', options, () => enqueueInfo(options));
}

/** Called when a queued dialog closes: it leaves the queue after its closing animation. */
export function removeDialog(id: string): void {
  attempt('removeDialog', { id }, () => {
    dialogs.update((queue) => queue.map((dialog) => (dialog.id === id ? { ...dialog, isRemoved: true } : dialog)));
    setTimeout(() => dialogs.update((queue) => queue.filter((dialog) => dialog.id !== id)), closingTime);
  });
}

/** Every open dialog registers its id and closes itself on the event `closeActiveDialog-[id]`. */
export function addActiveDialogId(id: string): void {
  attempt('addActiveDialogId', { id }, () => activeDialogIds.update((ids) => (ids.includes(id) ? ids : [id, ...ids])));
}

export function removeActiveDialogId(id: string): void {
  attempt('removeActiveDialogId', { id }, () => activeDialogIds.update((ids) => ids.filter((one) => one !== id)));
}

export const closeDialogById = (id: string): void => eventBus.emit(`closeActiveDialog-[${id}]`);

/** What Back does first. False when no dialog is open; a locked one stays, and enters its id again. */
export function closeNewestDialog(): boolean {
  const [newest] = get(activeDialogIds);
  if (!newest) return false;
  removeActiveDialogId(newest);
  closeDialogById(newest);
  return true;
}

export function addLoadingDialog(id: string): void {
  attempt('addLoadingDialog', { id }, () => loadingDialogIds.update((ids) => (ids.includes(id) ? ids : [...ids, id])));
}

export function removeLoadingDialog(id: string): void {
  attempt('removeLoadingDialog', { id }, () => loadingDialogIds.update((ids) => ids.filter((one) => one !== id)));
}

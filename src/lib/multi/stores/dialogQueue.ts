import { get, writable } from 'svelte/store';

/* The queue itself, which error reports use too. Everybody else asks for dialogs through dialog.ts. */

interface DialogTexts {
  warningMessage?: string;
  continueButtonMessage?: string;
  cancelButtonMessage?: string;
}

/** A dialog that any code can ask for; `WrapperDialogQueue` draws it. */
export interface QueuedDialog {
  id: string;
  type: 'confirmation' | 'tovira-confirmation' | 'delete' | 'tovira-delete' | 'tovira-warning' | 'info';
  title?: string;
  description?: string;
  confirmationDialog?: DialogTexts & { look?: 'slim'; isIconVisible?: boolean };
  /** `bypassPin`: no code to type before the deletion. */
  deleteDialog?: DialogTexts & { isIconVisible?: boolean; bypassPin?: boolean };
  infoDialog?: Omit<DialogTexts, 'cancelButtonMessage'> & { type?: 'success' | 'error'; errorMessage?: string };
  /** Confirming waits for the callback, and the dialog can't be dismissed meanwhile. */
  persist: boolean;
  /** It is closing. */
  isRemoved: boolean;
  /** No way out but the buttons. */
  isLocked?: boolean;
  isTitleVisible?: boolean;
  titleClass?: string;
  dialogClass?: string;
  reverseButtons?: boolean;
  /** A failing callback shows its message as a toast. */
  showToast?: boolean;
  callback?: () => unknown;
  cancelCallback?: () => unknown;
  destroyCallback?: () => unknown;
}

/** The queue, oldest first. */
export const dialogs = writable<QueuedDialog[]>([]);

type Defaults = Omit<QueuedDialog, 'id' | 'isRemoved'>;

/** Gives the dialog's id. An option that is there but undefined counts as not given. */
export function enqueue(defaults: Defaults, options: Partial<QueuedDialog>): string {
  const given = Object.entries(options).filter(([, value]) => value !== undefined);
  const dialog = { ...defaults, ...Object.fromEntries(given), id: crypto.randomUUID(), isRemoved: false };
  dialogs.update((queue) => [...queue, dialog]);
  return dialog.id;
}

/** A double tap must not ask the same question twice. */
export function enqueueOnce(defaults: Defaults, options: Partial<QueuedDialog>): string | undefined {
  const title = options.title ?? defaults.title;
  const isAsked = get(dialogs).some((dialog) => dialog.title === title && !dialog.isRemoved);
  return isAsked ? undefined : enqueue(defaults, options);
}

export function enqueueInfo(options: Partial<QueuedDialog>): void {
  enqueue({ type: 'info', persist: false, isLocked: false, showToast: true }, options);
}

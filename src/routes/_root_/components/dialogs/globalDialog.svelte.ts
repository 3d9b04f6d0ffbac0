import { onMount } from 'svelte';
import { dialogs } from '#lib/multi/stores/dialog.ts';
import { eventBus } from '#lib/multi/stores/eventBus.ts';
import { focusElement } from '#lib/multi/utils/focus.ts';

/*
 * Dialogs that any screen opens without holding them: `WrapperDialogs` mounts each of them once.
 *
 *   openDialog('controlDialogError', { title: 'Login Failed', description: escapeMarkup(message) });
 *
 * A new one adds its event to the list below, is built on `createGlobalDialog`, and adds a line to `WrapperDialogs`.
 */

type Callback = () => unknown;

/** What each of them takes. Titles, descriptions and hints may hold marks: escape names and messages put into them. */
export interface GlobalDialogs {
  controlDialogSuccess: {
    /** An icon class. */
    icon?: string;
    title?: string;
    description?: string;
    /** "Continue" unless given. */
    continueText?: string;
    continueCallback?: Callback;
    /** Called after every way of closing, after `continueCallback`. */
    closeCallback?: Callback;
  };
  controlDialogError: { icon?: string; title?: string; description?: string; hint?: string; closeCallback?: Callback };
  /** The callbacks of "Cancel", "No - Close" and "Yes - Save". The dialog waits for them, and stays when one fails. */
  controlDialogUnsavedChanges: { cancelCallback?: Callback; closeCallback?: Callback; saveCallback?: Callback };
  controlDialogLogout: object;
  controlDialogDeactivate: object;
  /** The last question before an account is closed; the dialog waits for `onConfirm`. */
  controlDialogDeactivateFinal: { onConfirm?: Callback };
  controlDialogAskAFamilyMember: object;
  controlDialogConnectWithASeniorFirst: object;
  controlDialogHowItWorks: object;
  controlDrawerAddNewRoutine: object;
  /** The id of the link to the caregiver; without one it is the same as last time. */
  controlDialogContactCaregiver: { caregiverId?: string };
  /** Without an id it is the same senior as last time. */
  controlDialogSendNotice: { seniorProfileId?: string };
  controlDialogGrantDisplayOverOtherApps: object;
  controlDialogOverlayPermissionResult: { granted?: boolean };
  /** The relationship as it is, and who hears of the chosen one. */
  controlDialogRelationshipSelect: { value?: string; onDone?: (value: string) => void };
}

/** A page can be used before the dialogs have arrived. What was opened last until then shows when they do. */
const isMounted: Partial<Record<keyof GlobalDialogs, boolean>> = {};
let waiting: Partial<GlobalDialogs> = {};

export function openDialog<Name extends keyof GlobalDialogs>(name: Name, payload: GlobalDialogs[Name] = {}): void {
  if (!isMounted[name]) waiting = { [name]: payload };
  eventBus.emit<string>(name, { ...payload, isOpen: true });
}

export function closeDialog(name: keyof GlobalDialogs): void {
  delete waiting[name];
  eventBus.emit<string>(name, { isOpen: false });
}

/** For a page that is left before the dialogs have arrived: its questions must not turn up on the next. News may. */
export function dropUnshownQuestions(): void {
  if (Object.keys(isMounted).length) return;
  if (!waiting.controlDialogSuccess && !waiting.controlDialogError) waiting = {};
  dialogs.set([]);
}

/** Also the questions of the queue, unanswered. A ringing alarm stays, and a page's own dialogs go with the page. */
export function closeAllDialogs(): void {
  for (const name of Object.keys(isMounted)) closeDialog(name as keyof GlobalDialogs);
  dialogs.set([]);
}

interface GlobalDialogOptions<Payload> {
  /** Gets the focus each time somebody opens the dialog, also when it is open already. */
  focusId?: string | (() => string);
  /** Somebody closed it from outside, with this payload. */
  onclose?: (payload: Payload) => void;
  /** What a later payload leaves out stays as it was. */
  keepsPayload?: boolean;
}

/** The state of a global dialog: `<Dialog bind:open={dialog.isOpen} …>{dialog.payload.title}</Dialog>`. */
export function createGlobalDialog<Name extends keyof GlobalDialogs>(
  name: Name,
  { focusId, onclose, keepsPayload }: GlobalDialogOptions<GlobalDialogs[Name]> = {}
) {
  let isOpen = $state(false);
  let payload = $state.raw<GlobalDialogs[Name]>({} as GlobalDialogs[Name]);

  function handleControl(next: GlobalDialogs[Name] & { isOpen?: boolean } = {} as GlobalDialogs[Name]): void {
    const wasOpen = isOpen;
    payload = keepsPayload ? { ...payload, ...next } : next;
    isOpen = next.isOpen === true;
    if (isOpen && focusId) focusElement({ focusId: typeof focusId === 'string' ? focusId : focusId() });
    if (wasOpen && !isOpen) onclose?.(payload);
  }

  onMount(() => {
    isMounted[name] = true;
    const early = waiting[name] as GlobalDialogs[Name] | undefined;
    delete waiting[name];
    if (early) handleControl({ ...early, isOpen: true });
    return eventBus.on<string>(name, handleControl);
  });

  return {
    get isOpen() {
      return isOpen;
    },
    set isOpen(value) {
      isOpen = value;
    },
    get payload() {
      return payload;
    }
  };
}

import type { Snippet } from 'svelte';
import type { FocusIds } from '../actions/focusAttributes.ts';

/** Colours of the box. */
export const dialogLooks = {
  /** Questions. */
  product: 'border border-dialog-edge bg-dialog',
  /** Forms, lists, pickers. */
  sheet: 'bg-sheet',
  /** Something went well. */
  well: 'border border-well-edge bg-well',
  /** Something needs care. */
  later: 'border border-later-edge bg-later',
  /** Something failed. */
  alert: 'border border-alert-edge bg-alert'
};

/** A question with its answers below. With large letters its text scrolls: the red answer is never alone in sight. */
export const questionLayout = {
  body: 'flex scroll-pb-40 flex-col items-center bg-inherit pt-8 pb-0 text-center *:max-w-full *:flex-none',
  answers: 'sticky bottom-0 flex w-full gap-3 bg-inherit pb-6'
};

export const dialogShades = { none: 'pointer-events-none!', light: 'bg-shade', deep: 'bg-shade-deep' };

export interface DialogProps {
  /** Its name in the list of open dialogs. Without one the back key doesn't close it. */
  id?: string;
  open?: boolean;
  /** What a screen reader calls it: the words of its heading. */
  label: string;
  /** The id of the element that says what it is about, read after the name. */
  describedBy?: string;
  /** `alertdialog` for a question that interrupts. */
  role?: 'dialog' | 'alertdialog';
  look?: keyof typeof dialogLooks;
  /** `drawer` rises from the bottom edge. */
  form?: 'dialog' | 'drawer';
  /** The widest it gets, in pixels. */
  maxWidth?: number;
  /** How dark the page behind it gets; with `none` it can be touched, too. */
  shade?: keyof typeof dialogShades;
  hasCloseButton?: boolean;
  closeLabel?: string;
  /** The cross for a remote control. */
  closeFocus?: FocusIds;
  isCloseDisabled?: boolean;
  /** The `data-focus-id` of the element that has the focus first; else the first that can, or an `alertdialog`'s heading. */
  focusId?: string;
  /** Escape and a press beside it don't close it. */
  isPersistent?: boolean;
  /** Neither does the back key: only its own buttons do. */
  isLocked?: boolean;
  /** Work is going on: a spinner covers it, and nothing can be pressed. */
  isBusy?: boolean;
  isAlarm?: boolean;
  /** The user closed it without an answer; `outside` is a press beside it or Escape. */
  ondismiss?: (way: 'cross' | 'back-key' | 'outside') => void;
  /** It has closed, in whatever way. */
  onclose?: () => void;
  /** Of the part that scrolls and holds the content. */
  class?: string;
  boxClass?: string;
  boxStyle?: string;
  children: Snippet;
}

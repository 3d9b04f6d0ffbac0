import type { QueuedDialog } from '#lib/multi/stores/dialog.ts';
import type { ButtonColor } from '../buttons/button.ts';
import type { DialogProps } from './dialog.ts';

/** What the options of every kind may hold. */
export interface DialogWords {
  isIconVisible?: boolean;
  warningMessage?: string;
  continueButtonMessage?: string;
  cancelButtonMessage?: string;
}

/** What one kind of queued dialog has differently from the others. */
export interface QueuedDialogKind {
  /** Of its focus ids: `dialog-[name]-continue-button`. */
  name: string;
  /** Where the record keeps the options of this kind. */
  options: 'confirmationDialog' | 'deleteDialog' | 'infoDialog';
  look: DialogProps['look'];
  maxWidth: number;
  icon?: string;
  /** The icon shows only when the record asks for it; else unless the record forbids it. */
  isIconRare?: boolean;
  /** String keys or texts, for records without words of their own. */
  continueText: string;
  cancelText?: string;
  /** The words of the record are not used. */
  hasFixedTexts?: boolean;
  continueColor: ButtonColor;
  /** No button to cancel without it. */
  cancelColor?: ButtonColor;
  cancelColorDark?: ButtonColor;
  isCancelFirst?: boolean;
  /** In the focus id of the button that goes on, in place of "continue". */
  continueName?: string;
  firstFocus: 'continue' | 'cancel';
  hasCloseButton: boolean;
  /** The look of the warning: in a box, or as words in italics. */
  warning: 'later' | 'alert' | 'italics' | 'none';
  /** Whether a failing action shows its message as a toast. Others keep silent: their callers tell the user. */
  showsFailure: (dialog: QueuedDialog) => boolean;
}

const sure = 'SHARED.COMMON.DIALOG.button_yes_im_sure';
const cancel = 'SHARED.COMMON.DIALOG.button_no_cancel';
const never = () => false;

/** Of the product's own screens. Whoever presses Enter too soon keeps what they have. */
const product = {
  look: 'product',
  maxWidth: 400,
  icon: 'icon-warning-circle-fill text-warning-icon',
  continueText: sure,
  cancelText: cancel,
  cancelColor: 'lightPurple',
  cancelColorDark: 'darkGray',
  firstFocus: 'cancel',
  hasCloseButton: true,
  warning: 'none',
  showsFailure: never
} as const;

export const queuedDialogKinds: { [Type in QueuedDialog['type']]: QueuedDialogKind } = {
  confirmation: {
    ...product,
    name: 'confirmation',
    options: 'confirmationDialog',
    look: 'sheet',
    isIconRare: true,
    hasFixedTexts: true,
    continueColor: 'blue',
    cancelColor: 'dynamicGray',
    cancelColorDark: 'dynamicGray',
    isCancelFirst: true,
    warning: 'later',
    showsFailure: (dialog) => !!dialog.showToast
  },
  'tovira-confirmation': {
    ...product,
    name: 'confirmation',
    options: 'confirmationDialog',
    continueColor: 'toviraPurple'
  },
  delete: {
    ...product,
    name: 'delete',
    options: 'deleteDialog',
    look: 'sheet',
    icon: 'icon-x-circle-fill text-red-600',
    isIconRare: true,
    continueColor: 'red',
    cancelColor: 'dynamicGray',
    cancelColorDark: 'dynamicGray',
    isCancelFirst: true,
    warning: 'alert',
    showsFailure: () => true
  },
  'tovira-delete': { ...product, name: 'delete', options: 'deleteDialog', continueColor: 'red' },
  info: {
    name: 'info',
    options: 'infoDialog',
    look: 'sheet',
    maxWidth: 400,
    continueText: 'Continue',
    continueColor: 'toviraPurple',
    firstFocus: 'continue',
    hasCloseButton: true,
    warning: 'later',
    showsFailure: (dialog) => !!dialog.showToast
  },
  'tovira-warning': {
    name: 'warning',
    options: 'confirmationDialog',
    look: 'later',
    maxWidth: 320,
    icon: 'icon-warning-fill text-warning-icon',
    continueText: 'OK',
    continueName: 'ok',
    continueColor: 'yellow',
    firstFocus: 'continue',
    hasCloseButton: false,
    warning: 'italics',
    showsFailure: never
  }
};

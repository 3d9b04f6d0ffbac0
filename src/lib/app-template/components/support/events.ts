import { eventBus } from '#lib/multi/stores/eventBus.ts';
import { focusElement } from '#lib/multi/utils/focus.ts';
import type { DialogProps } from '#ui/dialogs/dialog.ts';

export function openEventLogDialog(): void {
  eventBus.emit('controlDialogLogs', true);
}

/** The TV's menu opened the dialog and has closed since: the focus goes back to its button. */
export const returnToMenu: NonNullable<DialogProps['ondismiss']> = (way) => {
  if (way !== 'outside') focusElement({ focusId: 'header-popover-trigger' });
};

import { createConfirmationDialog, createInfoDialog } from '../stores/dialog.ts';
import { clearLogs } from '../stores/log.ts';
import { errorReporter } from './clientError.ts';

const clientError = errorReporter('src/lib/multi/stores/log');

export function confirmClearLogs(): void {
  createConfirmationDialog({
    isTitleVisible: false,
    description: 'Are you sure you want to clear the logs?',
    confirmationDialog: { isIconVisible: true },
    callback() {
      try {
        clearLogs();
        createInfoDialog({ description: 'Logs cleared successfully.', infoDialog: { type: 'success' } });
      } catch (error) {
        clientError(error, 'confirmClearLogs', 'CONFIRM_CLEAR_LOGS');
        createInfoDialog({ description: 'Failed to clear logs.', infoDialog: { type: 'error' } });
      }
    }
  });
}

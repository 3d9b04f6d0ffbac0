import type { TextsByArea } from './records.ts';

/** Texts of the buttons and messages that every screen shares. Every page carries them. */
export const sharedTexts: TextsByArea = {
  'SHARED.COMMON.BUTTON': {
    back: 'Back',
    cancel: 'Cancel',
    close: 'Close',
    continue: 'Continue',
    copy: 'Copy',
    copy_to_clipboard: 'Copy to Clipboard',
    delete: 'Delete',
    finish: 'Finish',
    ok: 'OK',
    paste: 'Paste',
    settings: 'Settings',
    skip: 'Skip'
  },
  'SHARED.COMMON.CLIPBOARD': {
    copy_success: 'Text copied to clipboard.',
    copy_target_success: 'Copied [TARGET] to clipboard.',
    paste_success: 'Text pasted from clipboard.'
  },
  'SHARED.COMMON.DIALOG': {
    button_i_understand_continue: 'I understand, continue',
    button_no_cancel: 'No, cancel',
    button_yes_im_sure: "Yes, I'm sure",
    confirmation_delete_file: 'Are you sure you want to delete this file?',
    switch_dont_show_again: "Don't Show Again",
    title_confirmation: 'Confirmation',
    title_delete_confirmation: 'Delete Confirmation'
  },
  'SHARED.COMMON.MESSAGE': {
    something_went_wrong: 'Something went wrong.'
  },
  'SHARED.DIALOGS': {
    general_error_title: 'Something went wrong!'
  },
  'SHARED.HINTS': {
    no_internet_connection: 'No internet connection.'
  },
  'SHARED.HINTS.HTTP': {
    error_cannot_be_used:
      'The app cannot be used right now. Please check your internet connection, ensure your system date and time are synchronized with your timezone, or try disabling your VPN if you are using one.',
    error_cert_authority_invalid:
      'The server’s certificate authority is not trusted by your device. This can happen on restricted networks.',
    error_cert_common_name_invalid:
      'The server’s certificate does not match the domain name. This could indicate a network interception.',
    error_datetime_invalid:
      'Your device system time is incorrect, which prevents a secure connection. Please correct it.'
  },
  'SHARED.NATIVE': {
    on_back_while_loading_message: 'Cannot go back while the process is running.',
    on_exit_message: 'Are you sure you want to exit the app?'
  },
  'SHARED.PAGES.SETTINGS.ABOUT': {
    is_up_to_date: 'is up to date',
    specs:
      '<strong>Update date:</strong> [UPDATE_DATE] <strong>System:</strong> [OS_NAME] [OS_VERSION] ([CPU_ARCH]) <strong>Memory:</strong> [MEMORY] <strong>Storage:</strong> [STORAGE] <strong>Resolution:</strong> [RESOLUTION]<br><strong>Device ID:</strong> [DEVICE_ID] <strong>Manufacturer:</strong> [MANUFACTURER] <strong>Model:</strong> [MODEL]',
    title: 'About'
  },
  'SHARED.PERMISSIONS': {
    installer_manage_all_files_description: 'To automatically find and manage all app-related files.'
  },
  'SHARED.TERMINOLOGIES': {
    device_id: 'Device ID',
    version: 'Version',
    visitor_id: 'Visitor ID',
    warning: 'Warning'
  }
};

import type { TextsByArea } from './builtInStrings.ts';

/** Texts of the dialogs, buttons and messages that every screen shares. */
export const sharedTexts: TextsByArea = {
  'SHARED.ACTIONS.CHECK_UPDATE': {
    errror_failed_to_fetch: 'Could not fetch the latest version. Please check your internet connection and try again.'
  },
  'SHARED.ACTIONS.INSTALL': {
    no_match: 'Algorithms, I'
  },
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
  'SHARED.COMMON.PERMISSION': {
    access_camera: 'Access Camera',
    access_media_location: 'Access Media Location',
    bluetooth: 'Bluetooth',
    button_open_settings: 'Open Settings',
    heading_required_permissions: 'Required Permissions',
    install_packages: 'Install Packages',
    install_packages_description: 'Required for application installation.',
    manage_all_files: 'Manage All Files',
    no_permission: 'No permissions available.',
    status_activated: 'Activated',
    status_denied: 'Denied',
    status_request: 'Request Permission',
    storage: 'Access Storage'
  },
  'SHARED.COMPONENTS.FEATURES.START_WIZARD': {
    title_step_finish: 'Finish',
    title_step_language: 'Language',
    title_step_permissions: 'Permissions'
  },
  'SHARED.COMPONENTS.FEATURES.START_WIZARD.STEP_LANGUAGE': {
    label_language_selector: 'Language Selector'
  },
  'SHARED.DIALOGS': {
    general_error_title: 'Something went wrong!'
  },
  'SHARED.DIALOGS.DEVICE_INFO': {
    android_version: 'Android Version',
    app_version: 'App Version',
    architecture: 'Architecture',
    build_number: 'Build Number',
    clear_event_log: 'Clear Event LOG',
    debug: 'Debug',
    device_type: 'Device Type',
    env_mode: 'ENV Mode',
    event_log_view: 'Event LOG View',
    has_browser: 'Has Browser',
    has_file_manager: 'Has File Manager',
    has_google_play_services: 'Has Google Play Services',
    has_google_play_store: 'Has Google Play Store',
    is_manage_all_files_settings_openable: 'Is Manage All Files Settings Openable',
    is_system_date_time_set_automatically: 'Is System Date & Time Auto',
    local_db: 'Local DB',
    sdk_version: 'SDK Version',
    system: 'System',
    title: 'Device Information',
    user_agent: 'User Agent',
    web_version: 'Web Version'
  },
  'SHARED.DIALOGS.NETWORK_CONNECTION_ERROR': {
    button_exit_app: 'Exit App',
    button_retry_again: 'Retry Again',
    title: 'Network Connection Error'
  },
  'SHARED.DIALOGS.NEW_VERSION': {
    downloading: 'Downloading...',
    heading: 'A new version has been detected!',
    installing: 'Installing...',
    no_button: 'No, remind me later',
    preparing: 'Preparing...',
    title: 'New Version',
    toast_up_to_date: 'You are already using the latest version.',
    yes_button: 'Yes, update now'
  },
  'SHARED.DIALOGS.REVIEW': {
    banner:
      'If you have a moment, we would be incredibly grateful if you left us a rating or a review. Thank you for your support!',
    body: "Hi there! We're so glad you're using our app. Your feedback is the driving force behind our work, and it helps us continue to improve.",
    button_remind_me_later: 'Remind me later',
    button_yes: 'Yes, I want to help',
    title: 'Your Feedback Makes a Difference.'
  },
  'SHARED.DIALOGS.TIME_SYNC_ERROR': {
    button_exit_app: 'Exit App',
    button_open_settings: 'Open Date & Time Settings',
    title: 'Time Sync Error'
  },
  'SHARED.DIALOGS.UNDER_DEVELOPMENT': {
    bottom_description: 'We are working to get it to you as soon as possible.',
    title: 'Under Development',
    top_description: 'This feature is not available at this time. It is currently being built.'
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

import type { TextsByArea } from './records.ts';

/** The English texts of the shared dialogs and actions. No page needs them before the app has started. */
export const dialogTexts: TextsByArea = {
  'SHARED.ACTIONS.CHECK_UPDATE': {
    errror_failed_to_fetch: 'Could not fetch the latest version. Please check your internet connection and try again.'
  },
  'SHARED.ACTIONS.INSTALL': {
    bad_shared_user_id: 'The update is not valid and cannot be installed.',
    buildtype_rejected: 'Your device does not accept this kind of version.',
    cancelled: 'The installation was cancelled.',
    container_error: 'Your device has no place for the update. Please check its storage.',
    corrupted: 'The downloaded update is damaged. Please download it again.',
    deprecated_sdk_version: 'This version is too old for your device.',
    direct_install_blocked: 'Your device does not allow apps to be installed this way.',
    downgrade: 'A newer version is already installed.',
    duplicate_permission: 'Another app on your device conflicts with this update.',
    file_not_found: 'The downloaded update could not be found. Please download it again.',
    file_preparation_failed: 'The update could not be prepared. Please try again.',
    hyperos_security_block: 'The security settings of your device block this installation.',
    incompatible_detailed: "This version does not fit your device's processor.",
    install_preempted: 'Another installation took over. Please try again.',
    insufficient_storage: 'There is not enough space on your device. Please free up some space and try again.',
    internal_error: 'Your device had a problem during the installation. Please try again.',
    invalid_apk: 'The update is not valid. Please download it again.',
    invalid_file_type: 'The downloaded file is not an app. Please download it again.',
    manage_all_files_open_failed: 'The settings page for access to all files could not be opened.',
    missing_shared_library: 'Your device lacks a component that this version needs.',
    missing_split: 'A part of the update is missing. Please download it again.',
    no_match: 'The update could not be installed.',
    obb_write_failed: 'Some files of the update could not be saved. Please free up some space and try again.',
    parse_failed_manifest_malformed: 'The update is damaged. Please download it again.',
    parse_failed_no_certificates: 'The update is not signed, so it was not installed.',
    parse_failed_not_apk: 'The downloaded file could not be read. Please download it again.',
    parse_failed_unexpected_exception: 'The update could not be read. Please try again.',
    permission_denied: 'The app has no permission to install updates. Please allow it in the settings.',
    resource_alignment: 'This version does not fit your version of Android.',
    security_restricted: 'Your device is locked for security and cannot install apps right now.',
    shared_user_incompatible: 'The update does not fit the installed app. Please uninstall it first.',
    system_interrupted: 'Your device interrupted the installation. Please try again.',
    test_only_build: 'This version is for testing only and cannot be installed.',
    unknown_error: 'The update could not be installed. Please try again.',
    update_conflict: 'The installed app comes from another source and cannot be updated. Please uninstall it first.',
    verification_failed: 'Your device could not verify the update, so it was not installed.'
  },
  'SHARED.COMMON.PERMISSION': {
    access_camera: 'Access Camera',
    access_media_location: 'Access Media Location',
    bluetooth: 'Bluetooth',
    button_open_settings: 'Open Settings',
    display_over_other_apps: 'Display Over Other Apps',
    heading_required_permissions: 'Required Permissions',
    install_packages: 'Install Packages',
    install_packages_description: 'Required for application installation.',
    manage_all_files: 'Manage All Files',
    no_permission: 'No permissions available.',
    post_notifications: 'Notifications',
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
  'SHARED.DIALOGS.ALL_FILES_ACCESS_NOT_AVAILABLE': {
    body: 'Your device has no settings page for access to all files. You can go on using the app without it.',
    button: 'OK, continue',
    title: 'Not Available on This Device'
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
    fcm_token: 'Push Token',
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
    body: 'This app needs an internet connection to work.<br>Please check the following:<br><ol><li><strong>Make sure your device is connected to a Wi-Fi or Ethernet network.</strong></li><li><strong>Check </strong>that your internet connection is working properly.</li><li>Try turning <strong>off </strong>any active <strong>VPN</strong>.</li><li>Try restarting your device or router.</li></ol>',
    button_exit_app: 'Exit App',
    button_retry_again: 'Retry Again',
    title: 'Network Connection Error'
  },
  'SHARED.DIALOGS.NEW_VERSION': {
    description:
      'This update includes improvements, bug fixes, and new features to enhance your experience.<br><br>We recommend updating to take advantage of the latest enhancements and features.<br><br>Current Version: [CURRENT_VERSION] ([CURRENT_BUILD])<br><br>New Version: [NEW_VERSION] ([NEW_BUILD])',
    downloading: 'Downloading...',
    heading: 'A new version has been detected!',
    installing: 'Installing...',
    no_button: 'No, remind me later',
    preparing: 'Preparing...',
    title: 'New Version',
    toast_up_to_date: 'You are already using the latest version.',
    yes_button: 'Yes, update now'
  },
  'SHARED.DIALOGS.RECOMMENDED_APP': {
    button_exit: 'Exit',
    button_install_automatic: 'Install Automatically',
    button_install_via_playstore: 'Install via Play Store',
    button_reinstall_automatic: 'Install Again',
    button_site: 'Site',
    button_visit_site: 'Visit Site',
    description: 'Your device has no app for this yet. We recommend this one.',
    note: 'The app comes from its own maker, who is responsible for it.',
    title: 'Recommended App'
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
    body: "There's a problem with your device's time. For a secure connection, please go to your <strong>device's settings</strong> and <strong>correct the time and date</strong>.<br><strong><em>The app cannot function until this issue is resolved.</em></strong><br>",
    button_exit_app: 'Exit App',
    button_open_settings: 'Open Date & Time Settings',
    title: 'Time Sync Error'
  },
  'SHARED.DIALOGS.UNDER_DEVELOPMENT': {
    bottom_description: 'We are working to get it to you as soon as possible.',
    title: 'Under Development',
    top_description: 'This feature is not available at this time. It is currently being built.'
  },
  'TOVIRA.TV.PERMISSIONS': {
    system_alert_window_description:
      'Allows critical medication and SOS alerts to appear on top of live TV and other apps.',
    system_alert_window_subtitle: 'Allow Display Over Other Apps'
  },
  'TOVIRA._RECOMMENDED_BROWSERS.ACTIVE_TV': {
    body: 'This needs a web browser, and your device has none. Choose one to install:',
    title: 'No Browser Found'
  },
  'TOVIRA._RECOMMENDED_FILE_MANAGERS.ACTIVE_TV': {
    body: 'This needs a file manager, and your device has none. Choose one to install:',
    title: 'No File Manager Found'
  }
};

import type { TextsByArea } from './records.ts';

/** What the native plugins say when they fail: their messages are these keys. */
export const pluginErrorsTexts: TextsByArea = {
  'SHARED.ERROR_MAPPINGS': {
    storage_permission_required: 'Storage permission was denied by the user.'
  },
  'SHARED.ERROR_MAPPINGS.ESSENTIALS_PLUGIN': {
    storage_permission_required: 'Storage permission was denied by the user.'
  },
  'SHARED.ERROR_MAPPINGS.ESSENTIALS_PLUGIN.APP': {
    app_code_required: 'An app code is required to open the Google Play Store, but none was provided.',
    could_not_open_downloads_folder: 'An unexpected error occurred while trying to open the downloads folder.',
    failed_to_open_app_on_play_store:
      'The Google Play Store could not be opened, and the fallback to the web browser also failed.',
    no_app_found_for_deeplink: 'Could not find an application on the device to handle the deep link.',
    no_app_found_to_view_files: 'No application was found on the device that can open the downloads folder.',
    uri_required_for_deeplink: 'A URI is required to open a deep link, but none was provided.'
  },
  'SHARED.ERROR_MAPPINGS.ESSENTIALS_PLUGIN.BLUETOOTH': {
    permission_denied: "We don't have the necessary permissions to check Bluetooth status.",
    unknown_error: 'Something went wrong while checking the Bluetooth connection.'
  },
  'SHARED.ERROR_MAPPINGS.ESSENTIALS_PLUGIN.CLIPBOARD': {
    clipboard_read_error: 'An unexpected error occurred while reading from the clipboard.',
    clipboard_service_unavailable: "The system's Clipboard service is not available on this device.",
    clipboard_write_error: 'An unexpected error occurred while writing to the clipboard'
  },
  'SHARED.ERROR_MAPPINGS.ESSENTIALS_PLUGIN.FILE': {
    app_not_found_for_file_type: 'No application was found on the device that can open this file type.',
    could_not_create_downloads_directory: "Could not create the public 'Downloads' directory on the device.",
    deletion_permission_denied: "We don't have permission to delete this file.",
    download_cancelled: 'Download cancelled by user during response handling.',
    download_in_progress:
      'A download is already in progress. Please wait for it to complete before starting a new one.',
    download_network_error: 'A network error occurred while trying to download the file.',
    download_server_error: 'The server returned an error during the download attempt.',
    error_during_file_deletion: 'Something went wrong while trying to delete the file.',
    error_during_file_upload: 'An unexpected error occurred during the file upload process.',
    error_picking_file: 'An error occurred while trying to launch the file picker.',
    error_preparing_file_processing: 'An unexpected error occurred before processing the selected file.',
    error_processing_file: 'An error occurred while reading the properties of the selected file.',
    failed_to_delete_file: 'Failed to delete content URI (file may not exist or no permission).',
    failed_to_save_downloaded_file: 'An error occurred while saving the downloaded file using MediaStore.',
    failed_to_save_file_to_cache: 'An error occurred while saving the downloaded file to the cache.',
    file_not_found: 'File does not exist.',
    file_path_required: 'A file path is required to open a file, but none was provided.',
    file_uri_required: 'A file URI is required to start an upload, but none was provided.',
    invalid_file_uri: 'The provided file URI is invalid and could not be parsed.',
    invalid_url: 'Invalid URL provided.',
    no_file_selected: 'File picking cancelled by user.',
    plugin_context_unavailable: "The plugin's context is not available. This is an internal error.",
    server_error: 'Upload failed.',
    unable_to_access_cache_directory: "The application's cache directory could not be accessed.",
    unexpected_error_opening_file: 'An unexpected error occurred while opening the file.',
    unsupported_uri_scheme: "We can't delete this type of file link.",
    upload_in_progress: 'An upload is already in progress. Please wait for it to complete before starting a new one.',
    upload_url_required: 'An upload URL is required to start an upload, but none was provided.',
    url_required: 'A URL is required to start a download, but none was provided.'
  },
  'SHARED.ERROR_MAPPINGS.ESSENTIALS_PLUGIN.KEY_VALUE_STORE': {
    clear_failed: 'We ran into a problem while clearing the storage.',
    delete_failed: 'We encountered an issue trying to delete this item.',
    get_keys_failed: "We couldn't retrieve the list of saved items.",
    key_required: 'Please provide a valid key for this item.',
    read_failed: "We couldn't retrieve the information you requested.",
    write_failed: 'We had trouble saving this item to storage.'
  },
  'SHARED.ERROR_MAPPINGS.ESSENTIALS_PLUGIN.LOCATION': {
    location_disabled: "Please turn on your device's location services to proceed.",
    location_unavailable: "We couldn't pinpoint your current location right now.",
    provider_disabled_during_request: 'Location services were turned off while we were working.',
    request_failed: 'Something went wrong while asking for your location.',
    service_unavailable: 'Location services seem to be missing on this device.',
    unknown_error: 'We ran into an unexpected problem getting your location.'
  },
  'SHARED.ERROR_MAPPINGS.ESSENTIALS_PLUGIN.MISC': {
    accessibility_settings_fallback_failed: 'Could not find an activity to open the main Android settings (fallback).',
    activity_not_available: 'The main activity is not available, so the app cannot be sent to the background.',
    android_settings_unopenable: 'Could not find an activity to open the main Android settings.',
    app_set_id_error: "Error initializing App Set Client. Missing dependency 'play-services-appset'?",
    could_not_open_accessibility_settings_fallback:
      'An unexpected error occurred while trying to open the main Android settings as fallback.',
    could_not_open_android_settings: 'Something went wrong when trying to open your device settings.',
    could_not_open_app_settings: 'An unexpected error occurred while trying to open the application settings.',
    could_not_open_datetime_settings: 'An unexpected error occurred while trying to open the Date and Time settings.',
    could_not_open_overlay_settings: 'Something went wrong while trying to open the overlay permission settings.',
    could_not_send_to_background: 'An unexpected error occurred while trying to send the app to the background.',
    datetime_settings_unopenable: 'Could not find an activity to open the Date and Time settings.',
    developer_settings_unopenable: 'Could not find an activity to open developer settings.',
    error_in_freeze_screensaver: 'Error in freezeSystemScreensaver',
    failed_to_freeze_screensaver: 'Error adding keep screen on flag',
    failed_to_get_app_set_id: 'Failed to retrieve App Set ID.',
    failed_to_get_device_info: 'An unexpected error occurred while gathering device information.',
    failed_to_unfreeze_screensaver: 'Error clearing keep screen on flag',
    network_settings_unopenable: "We couldn't find the Network settings menu on your device.",
    overlay_settings_not_supported: "This feature isn't supported on your version of Android.",
    overlay_settings_unopenable: "We couldn't find the 'Display Over Other Apps' settings menu.",
    usage_access_settings_unopenable: 'Could not find an activity to open the usage access settings.'
  },
  'SHARED.ERROR_MAPPINGS.ESSENTIALS_PLUGIN.TV_INPUTS': {
    all_launch_methods_failed:
      "We couldn't switch to this input automatically. Please try selecting it manually with your TV remote.",
    context_is_null: 'Unable to access the application context. Please restart the app.',
    failed_to_get_inputs: 'We were unable to retrieve the list of available TV inputs.',
    failed_to_launch_input: 'An unexpected error occurred while attempting to switch the input.',
    input_id_required: 'No input was specified. Please select a valid TV input.',
    manager_not_available:
      'TV Input services are not available. This feature works only on supported Android TV devices.',
    title: 'Input Switch Failed'
  }
};

import type { TextsByArea } from './builtInStrings.ts';

/** Texts of the TV. */
export const tvTexts: TextsByArea = {
  'TOVIRA.TV.ACTIONS.RESET_ALL': {
    description: 'This will reset all your settings and data in Tovira.',
    title: 'Reset All Data'
  },
  'TOVIRA.TV.COMPONENTS.FEATURES.APPS.PartAppItem': {
    label_release: 'Release'
  },
  'TOVIRA.TV.COMPONENTS.LAYOUTS.HEADER': {
    button_inputs: 'Inputs',
    button_network: 'Network',
    button_settings: 'Settings'
  },
  'TOVIRA.TV.COMPONENTS.LAYOUTS.HEADER.TOOLTIPS': {
    datetime: 'Open Date & Time Settings',
    menu: 'Open Menu',
    theme_dark: 'Switch to Light Theme',
    theme_light: 'Switch to Dark Theme'
  },
  'TOVIRA.TV.COMPONENTS.LAYOUTS.HEADER.TOP_RIGHT_MENU': {
    check_for_update: 'Check for update',
    debug_mode: 'Debug Mode',
    device_info: 'Device Info',
    event_log_display: 'Event Logs',
    exit: 'Exit',
    install_last_apk: 'Install Last APK',
    learn_more: 'Learn more...',
    reload: 'Reload',
    reset_all: 'Reset All',
    show_keys: 'Show Keys'
  },
  'TOVIRA.TV.COMPONENTS.LAYOUTS.WIDGETS.INPUT_SOURCES': {
    empty: 'No inputs found',
    title: 'INPUT SOURCES'
  },
  'TOVIRA.TV.COMPONENTS.LAYOUTS.WIDGETS.WEATHER': {
    label_feels_like: 'Feels like:',
    label_humidity: 'Humidity',
    label_pressure: 'Pressure',
    label_sunrise: 'Sunrise',
    label_sunset: 'Sunset',
    label_uv_index: 'UV',
    label_wind_speed: 'Wind Speed'
  },
  'TOVIRA.TV.DIALOGS.CREDITS': {
    title: 'Legal & Open Source Credits'
  },
  'TOVIRA.TV.DIALOGS.SKIP_PERMISSIONS': {
    text_one: 'Proceeding without granting necessary permissions may cause malfunctions or disable key features.',
    text_two: 'Are you sure you want to continue?',
    title: 'Caution'
  },
  'TOVIRA.TV.PAGES.OPTIONS': {
    label_about: 'About',
    label_general: 'General',
    label_visual_customization: 'Visual Customization'
  },
  'TOVIRA.TV.PAGES.OPTIONS.ABOUT': {
    check_for_update: 'Check for update',
    credits: 'Credits',
    section_two_google_play_qrcode: 'Scan to Rate on Mobile',
    section_two_label_support_and_community: 'Support & Community',
    title_legal_information: 'Legal Information',
    update_date: 'Update date:'
  },
  'TOVIRA.TV.PAGES.OPTIONS.CATEGORIES.DIALOG_EDIT_CATEGORY': {
    button_save_close: 'Save & Close',
    label_icon: 'Icon',
    label_title: 'Title'
  },
  'TOVIRA.TV.PAGES.OPTIONS.FAQ': {
    label_or: 'OR',
    text_one: 'Scan for the guide, app tricks, and other useful FAQs.',
    title: 'EXPERT SETUP TIPS & FAQ'
  },
  'TOVIRA.TV.PAGES.OPTIONS.GENERAL': {
    '24_hour_description': 'Switch between 12-hour (AM/PM) and 24-hour time display formats.',
    auto_start_description: 'Run the app automatically after system boot.',
    auto_start_title: 'Auto Start On Boot',
    description: 'Configure general application settings',
    push_notif_description: 'Enable or disable push notifications from the application.',
    push_notif_title: 'Allow Push Notifications',
    title: 'General',
    us_date_description: 'Toggle between US (MM/DD/YYYY) and international date formats'
  },
  'TOVIRA.TV.PAGES.OPTIONS.VISUAL_CUSTOMIZATION': {
    background_description: 'Choose a background image or solid color',
    background_title: 'Background',
    background_transparency_description: 'Sets the transparency level of the background (1 to 10)',
    background_transparency_title: 'Background Transparency',
    button_color_description: 'Sets the color for the currently active selection',
    button_color_title: 'Button Color',
    description: 'Customize backround image, color, and more',
    screensaver_description: 'Settings that control app behavior during inactivity.',
    screensaver_title: 'Screensaver',
    title: 'Visual Customization',
    wall_paper_label_solid_color: 'Solid color'
  },
  'TOVIRA.TV.PAGES.OPTIONS.VISUAL_CUSTOMIZATION.BACKGROUND': {
    error_enter_image_link: 'Please enter a valid image link.',
    error_enter_subreddit: 'Please enter a subreddit name.',
    error_invalid_custom_link: 'Custom link must be a valid HTTP/HTTPS URL.',
    error_invalid_subreddit_format: 'Invalid subreddit name format.',
    error_nasa_rate_limit: 'NASA API rate limit reached.',
    error_no_image_source: 'No image found for this source',
    error_no_internet: 'No internet connection available.',
    error_unexpected: 'An unexpected error occurred.',
    label_custom: 'Custom'
  },
  'TOVIRA.TV.PAGES.OPTIONS.VISUAL_CUSTOMIZATION.DIALOG_SELECT_CUSTOM_SOLID_COLOR': {
    toast_success: 'Background color set to [CURRENT_HEX]'
  },
  'TOVIRA.TV.PAGES.OPTIONS.VISUAL_CUSTOMIZATION.SCREENSAVER': {
    activation_timeout_description: 'Minutes of idle time before protection starts.',
    activation_timeout_title: 'Activation Timeout (minutes)',
    cinematic_title: 'Enable Cinematic Screensaver',
    freeze_description: 'Define system behavior when the device is idle.',
    freeze_title: 'Screensaver Behavior',
    label_change_default_screensaver: 'Change Default Screensaver',
    label_freeze: 'Suppress on Focus',
    label_set_as_default_screensaver: 'Set as Default Screensaver',
    widgets_title: 'Active Widgets'
  },
  'TOVIRA.TV.PAGES.OPTIONS.VISUAL_CUSTOMIZATION.SCREENSAVER.CUSTOMIZE': {
    description: 'Choose the visuals for your screen saver.',
    title: 'Customize Ambient Flow'
  },
  'TOVIRA.TV.PAGES.OPTIONS.VISUAL_CUSTOMIZATION.TOP_BAR_LAYOUT': {
    display_input_sources_description: 'Easily access and control your HDMI inputs and Digital TV.',
    display_input_sources_title: 'Input Sources',
    display_top_bar_description: 'Show or hide the top bar to maximize screen space.',
    display_top_bar_title: 'Display Top Bar',
    show_bluetooth_status_description: 'Show or hide the Bluetooth icon in the top bar.',
    show_bluetooth_status_title: 'Show Bluetooth Status',
    show_language_selector_description: 'Display the language picker on the home screen for quick switching.',
    show_language_selector_title: 'Show Language Selector',
    show_network_settings_description: 'Display the network status and configuration shortcut on the home screen',
    show_network_settings_title: 'Show Network Settings',
    show_network_status_description: 'Display connection type and signal strength.',
    show_network_status_title: 'Show Network Status',
    show_system_settings_description: 'Display the shortcut to the main Android device settings on the home screen.',
    show_system_settings_title: 'Show System Settings',
    show_theme_switch_description: 'Switch the font color to match your background.',
    show_theme_switch_title: 'Show Black/White Switch '
  },
  'TOVIRA.TV.PAGES.OPTIONS.VISUAL_CUSTOMIZATION.TOP_BAR_LAYOUT.DIALOG_EDIT_INPUT_SOURCE': {
    title: 'Edit Input Source',
    toast_success: 'Input source updated successfully.'
  },
  'TOVIRA.TV.PAGES.OPTIONS.VISUAL_CUSTOMIZATION.TOP_BAR_LAYOUT.EDIT_INPUT_SOURCES': {
    subtitle: 'Set the name or icon for each input source',
    title: 'Edit Input Sources'
  },
  'TOVIRA.TV.PAGES.OPTIONS.WEATHER': {
    description: 'Set up weather preferences',
    show_weather_description: 'Display Weather on the Home Screen.',
    show_weather_title: 'Show Weather',
    temperature_display_description: 'Choose how to display temperature: Celsius when ON, Fahrenheit when OFF.',
    temperature_display_title: 'Display Temperature In: Celsius/Fahrenheit',
    temperature_unit_celsius: 'Celsius',
    temperature_unit_fahrenheit: 'Fahrenheit',
    title: 'Weather'
  },
  'TOVIRA.TV.PAGES.OPTIONS.WEATHER.DIALOG_SEARCH_CITY': {
    button_cancel: 'Cancel',
    button_save_close: 'Save & Close',
    button_search: 'Search',
    button_searching: 'Searching...',
    confirmation_save: 'Are you sure you want to set the location to [CITY_NAME], [COUNTRY_NAME]?',
    error_no_location_selected: 'No location selected',
    input_placeholder: 'Search for a city (e.g., London, New York, Tokyo)',
    text_loading: 'Looking for locations...',
    title: 'Search your preferred city',
    toast_success: 'Location set to [CITY_NAME], [COUNTRY_NAME]'
  },
  'TOVIRA.TV.PAGES.OPTIONS.WEATHER.LOCATION': {
    button_current_location: 'Current Location',
    button_fetching: 'Fetching...',
    button_search: 'Search',
    confirmation_save: 'Are you sure you want to set the location to [CITY_NAME], [COUNTRY_NAME]?',
    error_failed_to_load_location: 'Failed to retrieve location from both primary and fallback services.',
    label_location: 'Location',
    toast_success: 'Location set to [CITY_NAME], [COUNTRY_NAME]'
  }
};

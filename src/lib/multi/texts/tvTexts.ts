import type { TextsByArea } from './records.ts';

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
    language: 'Choose Language',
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
    label_clear: 'Clear',
    label_cloudy: 'Cloudy',
    label_drizzle: 'Drizzle',
    label_feels_like: 'Feels like:',
    label_fog: 'Fog',
    label_humidity: 'Humidity',
    label_partly_cloudy: 'Partly Cloudy',
    label_pressure: 'Pressure',
    label_rain: 'Rain',
    label_snow: 'Snow',
    label_storm: 'Storm',
    label_sunny: 'Sunny',
    label_sunrise: 'Sunrise',
    label_sunset: 'Sunset',
    label_thunder: 'Thunder',
    label_uv_index: 'UV',
    label_wind_speed: 'Wind Speed'
  },
  'TOVIRA.TV.DIALOGS.CREDITS': {
    body: '<strong>Open source</strong><br>Svelte and SvelteKit<br>Tailwind CSS<br>Capacitor<br>Bits UI<br>Phosphor Icons<br>Roboto and Lora fonts<br><br><strong>Data and pictures</strong><br>Open-Meteo<br>Bing<br>NASA<br>Reddit<br>The Metropolitan Museum of Art<br>Google Earth View',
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
    section_two_button_discord:
      '<strong>Join our Community on Discord</strong><br><small>Chat with devs, share ideas, and shape the future.</small>',
    section_two_button_rate:
      '<strong>Love the App? Rate Us!</strong><br><small>It only take a second and helps us grow.</small>',
    section_two_discord_full_link: 'https://discord.com/',
    section_two_discord_link: 'discord.com',
    section_two_google_play_qrcode: 'Scan to Rate on Mobile',
    section_two_label_support_and_community: 'Support & Community',
    specs:
      '<strong>System:</strong> [OS_NAME] [OS_VERSION] ([CPU_ARCH]) <strong>Memory:</strong> [MEMORY] <strong>Storage:</strong> [STORAGE] <strong>Resolution:</strong> [RESOLUTION]<br><strong>Device ID:</strong> [DEVICE_ID] <strong>Manufacturer:</strong> [MANUFACTURER] <strong>Model:</strong> [MODEL]',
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
    link_how_to: "How do I make my remote's HOME button open Tovira?",
    text_one: 'Scan for the guide, app tricks, and other useful FAQs.',
    title: 'EXPERT SETUP TIPS & FAQ'
  },
  'TOVIRA.TV.PAGES.OPTIONS.GENERAL': {
    '24_hour_description': 'Switch between 12-hour (AM/PM) and 24-hour time display formats.',
    auto_start_description: 'Run the app automatically after system boot.',
    auto_start_title: 'Auto Start On Boot',
    date_format_option_int: 'International (DD/MM/YYYY)',
    date_format_option_us: 'US (MM/DD/YYYY)',
    date_format_title: 'Date Format',
    description: 'Configure general application settings',
    push_notif_description: 'Enable or disable push notifications from the application.',
    push_notif_title: 'Allow Push Notifications',
    time_format_option_12h: '12-hour (AM/PM)',
    time_format_option_24h: '24-hour',
    time_format_title: 'Time Format',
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
    custom_wallpaper_error_storage_full: 'There is no room for more wallpapers. Please delete one first.',
    custom_wallpaper_error_too_large: 'This picture is too large. Please choose a smaller one.',
    custom_wallpaper_toast_delete_success: 'Custom wallpaper deleted.',
    custom_wallpaper_toast_success: 'Custom wallpaper replaced successfully.',
    description: 'Customize background image, color, and more',
    error_download_failed: 'Failed to download wallpaper. Please try again.',
    screensaver_description: 'Settings that control app behavior during inactivity.',
    screensaver_title: 'Screensaver',
    title: 'Visual Customization',
    top_bar_layout_description: 'Choose what the top bar of the home screen shows.',
    top_bar_layout_title: 'Top Bar',
    wall_paper_label_solid_color: 'Solid color',
    wallpaper_error_invalid_file: 'Selected file is not a valid image.',
    wallpaper_toast_success: 'Custom wallpaper set successfully.'
  },
  'TOVIRA.TV.PAGES.OPTIONS.VISUAL_CUSTOMIZATION.BACKGROUND': {
    auto_refresh_description: 'Choose how often the picture changes.',
    auto_refresh_title: 'Auto Refresh',
    auto_refresh_update_now: 'Update Now',
    auto_refresh_updating: 'Updating...',
    background_source_description: 'Choose where the pictures come from.',
    background_source_title: 'Image Source',
    error_enter_image_link: 'Please enter a valid image link.',
    error_enter_subreddit: 'Please enter a subreddit name.',
    error_fetch_aerial_failed: 'Failed to fetch Aerial videos',
    error_fetch_bing_failed: 'Failed to fetch Bing Daily Image',
    error_fetch_fine_art_failed: 'Failed to fetch Fine Art images',
    error_fetch_google_earth_failed: 'Failed to fetch Google Earth images',
    error_fetch_nasa_failed: 'Failed to fetch NASA APOD',
    error_image_load_failed: 'Failed to load image from the source URL.',
    error_invalid_custom_link: 'Custom link must be a valid HTTP/HTTPS URL.',
    error_invalid_subreddit_format: 'Invalid subreddit name format.',
    error_nasa_rate_limit: 'NASA API rate limit reached.',
    error_no_image_source: 'No image found for this source',
    error_no_images_found_for_weather: 'No picture found for the current weather.',
    error_no_images_in_subreddit: 'No suitable images found in this subreddit',
    error_no_internet: 'No internet connection available.',
    error_unexpected: 'An unexpected error occurred.',
    image_link_description: 'Enter or paste the address of a picture or video.',
    image_link_title: 'Image Link',
    label_aerial: 'Aerial',
    label_carousel: 'Ambient Flow',
    label_carousel_description: 'Pictures that change by themselves.',
    label_current_wallpaper: 'Current Wallpaper',
    label_custom: 'Custom',
    label_daily: 'Daily',
    label_dynamic_weather: 'Dynamic Weather',
    label_every_10_minutes: 'Every 10 Minutes',
    label_every_20_minutes: 'Every 20 Minutes',
    label_every_30_minutes: 'Every 30 Minutes',
    label_every_45_minutes: 'Every 45 Minutes',
    label_every_5_minutes: 'Every 5 Minutes',
    label_every_hour: 'Every Hour',
    label_every_minute: 'Every Minute',
    label_every_six_hours: 'Every 6 Hours',
    label_every_twelve_hours: 'Every 12 Hours',
    label_fine_art: 'Fine Art',
    label_google_earth: 'Google Earth',
    label_local_images: 'Local Images',
    label_on_boot_only: 'Only When the TV Starts',
    label_static: 'Gallery',
    label_static_description: 'A still picture or a solid color.',
    label_updating: 'Updating...',
    sublabel_aerial: 'Videos from above',
    subreddit_description_custom: 'Enter the name of a subreddit with pictures.',
    subreddit_description_popular: 'Choose a popular subreddit for your pictures.',
    subreddit_title: 'Subreddit'
  },
  'TOVIRA.TV.PAGES.OPTIONS.VISUAL_CUSTOMIZATION.DIALOG_SELECT_CUSTOM_BUTTON_COLOR': {
    button_apply: 'Apply',
    label_blue: 'Blue',
    label_custom_color: 'Custom Color (RGB)',
    label_green: 'Green',
    label_preset_colors: 'Preset Colors',
    label_preview: 'Preview',
    label_red: 'Red',
    label_rgb: 'RGB',
    title: 'Custom Button Color',
    toast_success: 'Button color set to [CURRENT_HEX]'
  },
  'TOVIRA.TV.PAGES.OPTIONS.VISUAL_CUSTOMIZATION.DIALOG_SELECT_CUSTOM_SOLID_COLOR': {
    button_apply: 'Apply',
    label_blue: 'Blue',
    label_custom_color: 'Custom Color (RGB)',
    label_green: 'Green',
    label_preset_colors: 'Preset Colors',
    label_preview: 'Preview',
    label_red: 'Red',
    label_rgb: 'RGB',
    title: 'Custom Background Color',
    toast_success: 'Background color set to [CURRENT_HEX]'
  },
  'TOVIRA.TV.PAGES.OPTIONS.VISUAL_CUSTOMIZATION.SCREENSAVER': {
    activation_timeout_description: 'Minutes of idle time before protection starts.',
    activation_timeout_title: 'Activation Timeout (minutes)',
    cinematic_description: 'Show calm pictures when nobody uses the TV.',
    cinematic_title: 'Enable Cinematic Screensaver',
    freeze_description: 'Define system behavior when the device is idle.',
    freeze_title: 'Screensaver Behavior',
    label_change_default_screensaver: 'Change Default Screensaver',
    label_custom: 'Custom',
    label_customize_selection: 'Customize',
    label_existing: 'Use the Existing One',
    label_freeze: 'Suppress on Focus',
    label_match_ambient_flow: 'Same as Ambient Flow',
    label_match_gallery: 'Same as Gallery',
    label_replace: 'Replace It',
    label_set_as_default_screensaver: 'Set as Default Screensaver',
    label_solid_colors: 'Solid Color',
    protection_style_description: 'Choose what the screensaver shows.',
    protection_style_title: 'Screensaver Style',
    widgets_description: 'Show the clock and the weather on the screensaver.',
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
    input_sources_edit_names: 'Edit Names',
    show_bluetooth_status_description: 'Show or hide the Bluetooth icon in the top bar.',
    show_bluetooth_status_title: 'Show Bluetooth Status',
    show_date_time_description: 'Show or hide the clock in the top bar.',
    show_date_time_title: 'Show Date & Time',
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
  'TOVIRA.TV.PAGES.OPTIONS.VISUAL_CUSTOMIZATION.TOP_BAR_LAYOUT.EDIT_INPUT_SOURCES.DIALOG_EDIT_INPUT_SOURCE': {
    title: 'Edit Input Source',
    toast_success: 'Input source updated successfully.'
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
    text_no_result:
      'We couldn\'t find any locations matching "[SEARCH_QUERY]". Please check the spelling or try a different city name.',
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

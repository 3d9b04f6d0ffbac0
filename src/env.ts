import { defineEnvVars } from '@sveltejs/kit/env';

/** A public build key: fixed when the app is built, and safe to read by anybody who has the app. */
const text = (standard: string) => ({
  public: true as const,
  static: true as const,
  schema: (value: string | undefined) => value ?? standard
});

function oneOf<const T extends string>(...values: [T, ...T[]]) {
  return {
    public: true as const,
    static: true as const,
    schema: (value: string | undefined): T => {
      const found = values.find((allowed) => allowed === (value ?? values[0]));
      if (!found) throw new Error(`must be one of: ${values.join(', ')}`);
      return found;
    }
  };
}

/**
 * Everything that differs between deployments. The values written here belong to the local backend, where an empty
 * address means the page's own origin, so that any port works. A deployment sets its own in the environment or `.env`.
 */
export const variables = defineEnvVars({
  PUBLIC_BACKEND: oneOf('local', 'cloud'),

  PUBLIC_API_URL: text(''),
  PUBLIC_LAG_API_URL: text(''),
  PUBLIC_API_BUILD: text('1'),
  PUBLIC_APP_CODE: text('com.tovira.pill.reminder.routine.tracker'),
  PUBLIC_WEB_VERSION: text('26.04.14.11'),
  PUBLIC_CLIENT_SECRET: text('localBackend000'),
  PUBLIC_EXPORT_VIEW_LEVEL: text('tovira'),
  PUBLIC_EXPORT_SENSITIVITY: text('sideload'),
  /** Where "Contact Us" writes to. */
  PUBLIC_CONTACT_EMAIL: text('support@tovira.example'),
  PUBLIC_FAVICON_DARK_URL: text('/favicon.svg'),
  PUBLIC_FAVICON_LIGHT_URL: text('/favicon.svg'),

  /** Where the public pages send visitors for the app. What has no address is "Coming soon". */
  PUBLIC_APP_STORE_URL: text(''),
  PUBLIC_AMAZON_STORE_URL: text(''),
  PUBLIC_APP_GALLERY_URL: text(''),
  /** The store's details page, without the application id. */
  PUBLIC_GOOGLE_PLAY_URL: text(''),
  /** The product's web site, which serves the app's package under /downloads/. */
  PUBLIC_SITE_URL: text(''),

  PUBLIC_FIREBASE_API_KEY: text('local'),
  PUBLIC_FIREBASE_APP_ID: text('1:1:web:1'),
  PUBLIC_FIREBASE_AUTH_DOMAIN: text('localhost'),
  PUBLIC_FIREBASE_DATABASE_URL: text(''),
  PUBLIC_FIREBASE_MEASUREMENT_ID: text(''),
  PUBLIC_FIREBASE_MESSAGING_SENDER_ID: text('1'),
  PUBLIC_FIREBASE_PROJECT_ID: text('demo-tovira'),
  PUBLIC_FIREBASE_STORAGE_BUCKET: text(''),
  PUBLIC_FIREBASE_VAPID_KEY: text(''),

  /** What the native app signs in with at Google and Facebook. */
  PUBLIC_GOOGLE_WEB_CLIENT_ID: text(''),
  PUBLIC_FACEBOOK_APP_ID: text(''),
  PUBLIC_FACEBOOK_CLIENT_TOKEN: text(''),

  /** Where a device reports its facts, and where a TV answers alarms. */
  PUBLIC_REGISTER_DEVICE_URL: text('/registerdevice'),
  PUBLIC_TV_RESPOND_URL: text('/tvRespondToSchedule'),
  PUBLIC_TV_ACTIVATE_URL: text('/tvMarkScheduleActive'),
  /** Something small that always answers, to tell a working network from one that leads nowhere. */
  PUBLIC_CONNECTIVITY_URL: text('/ip'),
  /** Answers `{ip}` to `?format=json`. */
  PUBLIC_IP_LOOKUP_URL: text('/ip'),
  /** The PDF that the explanation of the health reports offers. */
  PUBLIC_SAMPLE_REPORT_URL: text('/sample-report.pdf'),
  /** Base address of avatars and other pictures that are not part of the app. */
  PUBLIC_PICTURE_URL: text('/pictures'),

  /** The TV's weather: forecast, city search, and two services that place it by its IP address. */
  PUBLIC_FORECAST_URL: text('/outside/forecast'),
  PUBLIC_GEOCODING_URL: text('/outside/cities'),
  PUBLIC_IP_LOCATION_URL: text('/outside/place'),
  PUBLIC_IP_LOCATION_FALLBACK_URL: text('/outside/fallback-place'),

  /** The TV's pictures. The media host serves the wallpaper gallery and the list of aerial films. */
  PUBLIC_MEDIA_URL: text('/outside/media'),
  /** The folder of the films that are played when that list can't be had. */
  PUBLIC_AERIAL_FILMS_URL: text('/outside/files/aerial'),
  PUBLIC_BING_URL: text('/outside/bing'),
  PUBLIC_NASA_URL: text('/outside/nasa'),
  PUBLIC_NASA_API_KEY: text(''),
  PUBLIC_MUSEUM_URL: text('/outside/museum'),
  PUBLIC_EARTH_VIEW_LIST_URL: text('/outside/earth/list.json'),
  PUBLIC_REDDIT_URL: text('/outside/reddit'),
  /** An address that holds one of these is a picture, whatever it ends with. */
  PUBLIC_REDDIT_IMAGE_HOSTS: text('i.redd.it,i.imgur.com,imgur.com/')
});

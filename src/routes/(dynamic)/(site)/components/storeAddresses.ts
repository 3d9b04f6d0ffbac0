import * as env from '$app/env/public';
import { addressOf } from '#lib/multi/utils/build.ts';
import { withQuery } from '#navigation/paths.ts';

/** Where the app can be had. Empty where the build knows no address: such a way is "Coming soon". */
export const storeAddresses = {
  appStore: env.PUBLIC_APP_STORE_URL,
  googlePlay: env.PUBLIC_GOOGLE_PLAY_URL && withQuery(env.PUBLIC_GOOGLE_PLAY_URL, { id: env.PUBLIC_APP_CODE }),
  amazon: env.PUBLIC_AMAZON_STORE_URL,
  appGallery: env.PUBLIC_APP_GALLERY_URL,
  apk: env.PUBLIC_SITE_URL && `${addressOf(env.PUBLIC_SITE_URL)}/downloads/${env.PUBLIC_APP_CODE}.apk`
};

import { isProviderPicture } from '../firestore/pictureAddress.ts';
import type { CallableFunction } from '../functions.ts';
import { FunctionError } from '../functions.ts';
import type { createFiles } from './files.ts';

/** Nothing is fetched from here: one small picture stands for all that those hosts have. */
const standIn = Buffer.from(
  'iVBORw0KGgoAAAANSUhEUgAAAEAAAABAAQMAAACQp+OdAAAAA1BMVEWPqOCLx7X+AAAAD0lEQVR42mNgGAWjgHwAAAJAAAHgTR1EAAAAAElFTkSuQmCC',
  'base64'
);

export function downloadSocialPhoto(store: ReturnType<typeof createFiles>['store']): CallableFunction {
  return async ({ oauthPhotoUrl }, user) => {
    const url = typeof oauthPhotoUrl === 'string' && URL.canParse(oauthPhotoUrl) ? new URL(oauthPhotoUrl) : undefined;
    if (!url || !isProviderPicture(url)) {
      throw new FunctionError('INVALID_ARGUMENT', 'This is not the address of a social profile picture.');
    }
    return { media: await store(user.uid, 'oauth-photo.png', standIn) };
  };
}

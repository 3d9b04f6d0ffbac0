import type { CallableFunction } from '../functions.ts';
import { FunctionError } from '../functions.ts';
import type { createFiles } from './files.ts';

/** Where the providers of social sign-in keep their members' pictures. */
const pictureHosts = /(^|\.)(googleusercontent\.com|fbcdn\.net|fbsbx\.com)$|^graph\.facebook\.com$/;

/** Nothing is fetched from here: one small picture stands for all that those hosts have. */
const standIn = Buffer.from(
  'iVBORw0KGgoAAAANSUhEUgAAAEAAAABAAQMAAACQp+OdAAAAA1BMVEWPqOCLx7X+AAAAD0lEQVR42mNgGAWjgHwAAAJAAAHgTR1EAAAAAElFTkSuQmCC',
  'base64'
);

export function downloadSocialPhoto(store: ReturnType<typeof createFiles>['store']): CallableFunction {
  return async ({ oauthPhotoUrl }, user) => {
    const url = typeof oauthPhotoUrl === 'string' && URL.canParse(oauthPhotoUrl) ? new URL(oauthPhotoUrl) : undefined;
    if (url?.protocol !== 'https:' || url.port || !pictureHosts.test(url.hostname)) {
      throw new FunctionError('INVALID_ARGUMENT', 'This is not the address of a social profile picture.');
    }
    return { media: await store(user.uid, 'oauth-photo.png', standIn) };
  };
}

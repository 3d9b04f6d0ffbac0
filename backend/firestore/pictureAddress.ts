// Where the picture of a record may lie. Whoever looks at it tells its host the own address, and when.
import { localHost } from '../http.ts';

/** The file store, and the pictures to choose from. */
const ownPictures = /^\/(api\/tovira\/files|pictures)\//;

/** Where the providers of social sign-in keep their members' pictures. Google also names its customers' machines there. */
const providerHosts = /^lh\d\.googleusercontent\.com$|(^|\.)(fbcdn\.net|fbsbx\.com)$|^graph\.facebook\.com$/;

export const isProviderPicture = ({ protocol, port, hostname }: URL): boolean =>
  protocol === 'https:' && !port && providerHosts.test(hostname);

/** As a page would understand it, a relative one too. */
export function isPictureAddress(value: unknown): boolean {
  const page = 'http://localhost/';
  if (typeof value !== 'string' || !URL.canParse(value, page)) return false;
  const url = new URL(value, page);
  return localHost.test(url.hostname) ? ownPictures.test(url.pathname) : isProviderPicture(url);
}

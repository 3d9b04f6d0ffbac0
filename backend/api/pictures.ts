// Stands in for the host of pictures that are no part of the app, such as wallpapers: a calm area of colour for each,
// with a figure in it where a person is meant.
import { createHash } from 'node:crypto';
import type { Handler } from '../http.ts';

const figure =
  '<g fill="#fff" opacity=".85"><circle cx="80" cy="62" r="27"/><path d="M26 160a54 54 0 0 1 108 0z"/></g>';

export const pictures: Handler = {
  handle(_request, response, { pathname }) {
    if (!pathname.startsWith('/pictures/')) return false;
    const hue = createHash('sha256').update(pathname).digest().readUInt16BE() % 360;
    response.writeHead(200, { 'content-type': 'image/svg+xml', 'cache-control': 'max-age=3600' });
    response.end(`<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 160 160" preserveAspectRatio="xMidYMid slice">
<linearGradient id="g" x2="1" y2="1"><stop stop-color="hsl(${hue} 45% 80%)"/><stop offset="1" stop-color="hsl(${(hue + 40) % 360} 45% 62%)"/></linearGradient>
<rect width="160" height="160" fill="url(#g)"/>${pathname.includes('/avatars/') ? figure : ''}</svg>`);
    return true;
  }
};

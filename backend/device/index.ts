// Serves the device on the desk: `http://localhost:4100/?__device=phone`.
import { readFileSync } from 'node:fs';
import type { Handler } from '../http.ts';

export type DeviceKind = 'phone' | 'tablet' | 'tv';

const address = '/__local/device.js';
const read = () => readFileSync(new URL('device.js', import.meta.url), 'utf8');

/** Put before everything else in a page, it loads the script only where somebody asked for a device. */
export const deviceLoader = `<script>try{if(/[?&]__device=/.test(location.search)||sessionStorage.__device)document.write('<script src="${address}"><\\/script>')}catch{}</script>`;

export const withDeviceLoader = (html: string) => html.replace('<head>', `<head>${deviceLoader}`);

/** The script for a test, which says itself what the page shall be. */
export const deviceScript = (kind: DeviceKind) => `window.__deviceKind = '${kind}';\n${read()}`;

export const device: Handler = {
  handle(_request, response, url) {
    if (url.pathname !== address) return false;
    response
      .writeHead(200, { 'content-type': 'text/javascript; charset=utf-8', 'cache-control': 'no-store' })
      .end(read());
    return true;
  }
};

// The built app, served as a static host would: the page of a route, else the app's shell.
import { hash } from 'node:crypto';
import { readFile, stat } from 'node:fs/promises';
import { extname, join, normalize, sep } from 'node:path';
import { promisify } from 'node:util';
import { brotliCompress, constants, gzip } from 'node:zlib';
import { withDeviceLoader } from './device/index.ts';
import type { Handler } from './http.ts';

/**
 * Looked up by extension, dot included. An unlisted one is sent as `application/octet-stream` and
 * never compressed.
 */
const types: Record<string, string> = {
  '.html': 'text/html; charset=utf-8',
  '.js': 'text/javascript; charset=utf-8',
  '.css': 'text/css; charset=utf-8',
  '.json': 'application/json; charset=utf-8',
  '.pdf': 'application/pdf',
  '.webmanifest': 'application/manifest+json',
  '.txt': 'text/plain; charset=utf-8',
  '.svg': 'image/svg+xml',
  '.png': 'image/png',
  '.jpg': 'image/jpeg',
  '.webp': 'image/webp',
  '.ico': 'image/x-icon',
  '.woff2': 'font/woff2',
  '.mp4': 'video/mp4',
  '.webm': 'video/webm',
  '.mp3': 'audio/mpeg',
  '.ogg': 'audio/ogg',
  '.wav': 'audio/wav'
};
/**
 * Decides what is worth compressing. SVG is the one image type among them; PDF counts too, as its
 * type begins with `application/`.
 */
const isText = /^(text|application)\/|svg/;

/**
 * Runs while a request waits, so Brotli works at quality 5 instead of its much slower default of
 * 11.
 */
const compress = {
  br: (content: Buffer) =>
    promisify<Buffer, object, Buffer>(brotliCompress)(content, { params: { [constants.BROTLI_PARAM_QUALITY]: 5 } }),
  gzip: promisify<Buffer, Buffer>(gzip)
};

type Body = { content: Buffer; encoding?: keyof typeof compress };

/**
 * Whatever makes `stat` fail, such as a missing path, counts as no file.
 */
const isFile = async (path: string) => (await stat(path).catch(() => undefined))?.isFile() ?? false;

/** The first and last byte that a `range` header asks for. Other forms than a single span get the whole file. */
function findSpan(range: string | undefined, size: number): [first: number, last: number] | undefined {
  // Of 10 bytes, `bytes=7-` gives [7, 9] and `bytes=-2` gives [8, 9]. An impossible span such as
  // `bytes=10-` gives [10, 9], first after last, which the caller answers with 416. `bytes=-`
  // names neither end and gets the whole file.
  const [, from, to] = /^bytes=(\d*)-(\d*)$/.exec(range ?? '') ?? [];
  if (from) return [Number(from), Math.min(to ? Number(to) : size, size - 1)];
  if (to) return [Math.max(size - Number(to), 0), size - 1];
}

/**
 * `folder` must be normalized and without a slash at its end, since each path is compared with
 * `folder + sep` after normalizing.
 */
export function createSite(folder: string): Handler {
  const bodies = new Map<string, Promise<Body>>();

  async function bodyOf(path: string, accepted: string): Promise<Body> {
    // A page never comes from its packed copy, because the device loader has to be put into its
    // text first.
    const isPacked = accepted.includes('br') && extname(path) !== '.html' && (await isFile(`${path}.br`));
    if (isPacked) return { content: await readFile(`${path}.br`), encoding: 'br' };
    const file = await readFile(path);
    const content = extname(path) === '.html' ? Buffer.from(withDeviceLoader(file.toString())) : file;
    const encoding = (['br', 'gzip'] as const).find((name) => accepted.includes(name));
    if (!encoding || content.length < 1024 || !isText.test(types[extname(path)] ?? '')) return { content };
    return { content: await compress[encoding](content), encoding };
  }

  /** Hashed files never change, so they are compressed once. */
  function cachedBody(path: string, accepted: string): Promise<Body> {
    // The key holds the header as it was sent, because the same file has another body for each
    // encoding. The promise is kept rather than its result, so requests that arrive together share
    // one compression.
    const key = `${path} ${accepted}`;
    const body = bodies.get(key) ?? bodyOf(path, accepted);
    bodies.set(key, body);
    return body;
  }

  return {
    async handle(request, response, url) {
      if (request.method !== 'GET' && request.method !== 'HEAD') return false;
      // Decoding comes before normalizing, so that an encoded `..%2f` is resolved as well and the
      // next check sees the real path. It can't throw, as the server has already tried it on each
      // address.
      let path = normalize(join(folder, decodeURIComponent(url.pathname)));
      if (!path.startsWith(folder + sep) || path.includes('\0')) return false;

      if (!(await isFile(path))) {
        const page = join(path, 'index.html');
        // Only something that looks like a route gets the shell. A missing script or image has an
        // extension and is left to the next handler.
        const wantsPage = url.pathname === '/' || (request.headers.accept?.includes('text/html') && !extname(path));
        if (await isFile(page)) {
          // Without the slash, a relative `a.css` in the page of `/members` would be looked for at
          // `/a.css`.
          if (!url.pathname.endsWith('/')) {
            // Two slashes at its beginning would name another host.
            response.writeHead(308, { location: `${url.pathname.replace(/^\/+/, '/')}/${url.search}` }).end();
            return true;
          }
          path = page;
        } else if (wantsPage) path = join(folder, '200.html');
        else return false;
      }

      const isHashed = url.pathname.startsWith('/_app/immutable/');
      // A missing header becomes the text `undefined`, which names no encoding, so the body stays
      // plain.
      const accepted = `${request.headers['accept-encoding']}`;
      const { content: whole, encoding } = await (isHashed ? cachedBody : bodyOf)(path, accepted);
      // Taken from the body as it is sent, so each encoding has a tag of its own.
      const etag = isHashed ? undefined : `"${hash('sha1', whole, 'base64url')}"`;
      if (etag && request.headers['if-none-match'] === etag) {
        response.writeHead(304, { etag }).end();
        return true;
      }
      // Safari plays no film that it can't fetch in parts.
      const span = encoding ? undefined : findSpan(request.headers.range, whole.length);
      if (span && span[0] > span[1]) {
        response.writeHead(416, { 'content-range': `bytes */${whole.length}` }).end();
        return true;
      }
      // `subarray` stops before its end, hence the 1: the span [0, 1] needs `subarray(0, 2)`.
      const content = span ? whole.subarray(span[0], span[1] + 1) : whole;
      response.writeHead(span ? 206 : 200, {
        ...(span && { 'content-range': `bytes ${span.join('-')}/${whole.length}` }),
        'content-type': types[extname(path)] ?? 'application/octet-stream',
        'content-length': content.length,
        'cache-control': isHashed ? 'public, max-age=31536000, immutable' : 'no-cache',
        ...(etag && { etag }),
        vary: 'accept-encoding',
        ...(encoding ? { 'content-encoding': encoding } : { 'accept-ranges': 'bytes' })
      });
      response.end(request.method === 'HEAD' ? undefined : content);
      return true;
    }
  };
}

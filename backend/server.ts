// The one port of the backend: loopback only, cross-origin rules, faults, routing, and answers to broken requests.
import { createServer, type IncomingMessage, type Server, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import type { Duplex } from 'node:stream';
import { type Handler, HttpError, localHost, sendJson } from './http.ts';
import type { Faults } from './local/faults.ts';

/** Takes over a WebSocket request, or leaves it to the next. */
export type SocketHandler = (request: IncomingMessage, socket: Duplex, head: Buffer, url: URL) => boolean;

type Options = { port: number; handlers: Handler[]; sockets: SocketHandler[]; faults: Faults };

/** Pages from elsewhere on the web must neither read nor change what lies here, though the browser can reach this machine. */
function isLocalOrigin(origin: string): boolean {
  return URL.canParse(origin) && localHost.test(new URL(origin).hostname);
}

function urlOf(request: IncomingMessage): URL {
  const address = `http://${request.headers.host ?? 'localhost'}${request.url}`;
  if (!request.url?.startsWith('/') || !URL.canParse(address)) throw new HttpError(400, 'The address is not valid.');
  const url = new URL(address);
  try {
    decodeURIComponent(url.pathname); // So that no handler needs to expect a failure.
  } catch {
    throw new HttpError(400, 'The address is not valid.');
  }
  const { origin } = request.headers;
  const isForeign = origin && !isLocalOrigin(origin);
  if (isForeign || !localHost.test(url.hostname)) throw new HttpError(403, 'Only pages of this machine are served.');
  return url;
}

/** True when the request was only the browser's question whether it may ask. */
function allowOrigin(request: IncomingMessage, response: ServerResponse): boolean {
  const { origin } = request.headers;
  if (origin && isLocalOrigin(origin)) {
    response.setHeader('access-control-allow-origin', origin);
    response.setHeader('access-control-allow-credentials', 'true');
    response.setHeader('access-control-expose-headers', 'x-http-session-id');
    response.setHeader('vary', 'origin');
  }
  if (request.method !== 'OPTIONS') return false;
  response.setHeader('access-control-allow-methods', 'GET, POST, PUT, PATCH, DELETE');
  response.setHeader('access-control-allow-headers', request.headers['access-control-request-headers'] ?? '');
  response.setHeader('access-control-max-age', '86400');
  response.writeHead(204).end();
  return true;
}

/** One body that every kind of caller finds its message in. */
function sendError(response: ServerResponse, error: unknown) {
  const known = error instanceof HttpError;
  if (!known) console.error(error);
  if (response.headersSent || response.destroyed) return void response.destroy();
  const status = known ? error.status : 500;
  const message = known ? error.message : 'The backend failed. Its output tells more.';
  response.setHeader('connection', 'close');
  sendJson(response, status, { error: { code: status, message }, errorDescription: message, message });
}

async function route(request: IncomingMessage, response: ServerResponse, { handlers, faults }: Options) {
  const url = urlOf(request);
  if (allowOrigin(request, response)) return;
  if (await faults.apply(request, response, url)) return;
  for (const handler of handlers) if (await handler.handle(request, response, url)) return;
  throw new HttpError(404, `Nothing answers ${request.method} ${url.pathname}.`);
}

async function upgrade(request: IncomingMessage, socket: Duplex, head: Buffer, { sockets, faults }: Options) {
  const url = urlOf(request);
  if (await faults.applyToSocket(socket, url)) return;
  if (!sockets.some((handler) => handler(request, socket, head, url))) {
    socket.end('HTTP/1.1 404 Not Found\r\nconnection: close\r\n\r\n');
  }
}

function open(options: Options): Server {
  const server = createServer({ noDelay: true, keepAliveTimeout: 65_000 }, (request, response) => {
    route(request, response, options).catch((error: unknown) => sendError(response, error));
  });
  server.on('upgrade', (request, socket, head) => {
    socket.on('error', () => socket.destroy()); // A browser that goes away is nothing to report.
    upgrade(request, socket, head, options).catch(() => socket.destroy());
  });
  server.on('clientError', (_error, socket) => {
    if (socket.writable) socket.end('HTTP/1.1 400 Bad Request\r\nconnection: close\r\n\r\n');
  });
  return server;
}

function listen(server: Server, host: string, port: number): Promise<number> {
  return new Promise((resolve, reject) => {
    server.once('error', reject);
    server.listen({ host, port, ipv6Only: host === '::1' }, () => {
      server.off('error', reject);
      resolve((server.address() as AddressInfo).port);
    });
  });
}

function close(server: Server): Promise<void> {
  return new Promise((resolve) => {
    server.close(() => resolve());
    server.closeAllConnections();
  });
}

/** Browsers look for `localhost` and `*.localhost` at both loopback addresses, so both are ours or neither. */
export async function startServer(options: Options): Promise<{ port: number; close(): Promise<void> }> {
  for (let attempt = 0; ; attempt++) {
    const servers = [open(options), open(options)] as const;
    const port = await listen(servers[0], '127.0.0.1', options.port);
    try {
      await listen(servers[1], '::1', port);
    } catch (error) {
      const { code } = error as NodeJS.ErrnoException;
      if (code === 'EADDRINUSE') {
        await close(servers[0]);
        if (options.port === 0 && attempt < 20) continue;
        throw error;
      }
      // A machine without IPv6 has only the one address.
    }
    return { port, close: async () => void (await Promise.all(servers.map(close))) };
  }
}

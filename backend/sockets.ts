import type { IncomingMessage } from 'node:http';
import { type WebSocket, WebSocketServer } from 'ws';
import type { SocketHandler } from './server.ts';

const pingEvery = 20_000;

/** WebSockets at one address. Those whose other side is gone without a word are ended. */
export function createSockets(
  path: string,
  connect: (socket: WebSocket, request: IncomingMessage, url: URL) => void
): { upgrade: SocketHandler; close(): void } {
  const server = new WebSocketServer({ noServer: true, maxPayload: 2 ** 20 });
  const alive = new WeakSet<WebSocket>();
  const pings = setInterval(() => {
    for (const socket of server.clients) {
      if (alive.delete(socket)) socket.ping();
      else socket.terminate();
    }
  }, pingEvery).unref();

  return {
    upgrade(request, socket, head, url) {
      if (url.pathname !== path) return false;
      server.handleUpgrade(request, socket, head, (client) => {
        alive.add(client);
        client.on('pong', () => alive.add(client));
        client.on('error', () => client.terminate()); // A message that breaks the protocol ends only its sender.
        connect(client, request, url);
      });
      return true;
    },
    close() {
      clearInterval(pings);
      for (const socket of server.clients) socket.terminate();
    }
  };
}

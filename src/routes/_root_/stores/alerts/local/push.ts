import { get } from 'svelte/store';
import { persistedSyncStore } from '#lib/multi/reimplement/persistedStore.ts';
import type { PushClient } from '../pushTypes.ts';

const pushToken = persistedSyncStore('local.push.token', '');
const reconnectAfter = 2000;

function getToken(): string {
  if (!get(pushToken)) pushToken.set(crypto.randomUUID());
  return get(pushToken);
}

export function returnLocalToken(): void {
  const token = get(pushToken);
  if (!token) return;
  pushToken.reset();
  // Should it not get through, the backend goes on sending to a token that nobody has.
  fetch('/__local/returned-token', { method: 'POST', body: JSON.stringify({ token }), keepalive: true }).catch(
    () => {}
  );
}

/** Pushes of the local backend. What is sent while the socket is away arrives when it is back. */
export function openLocalPush(deviceId: string): PushClient {
  return {
    getToken: async () => getToken(),
    onMessage(handleMessage) {
      let socket: WebSocket | undefined;
      let waiting: ReturnType<typeof setTimeout>;
      let usedToken = '';

      function connect(): void {
        clearTimeout(waiting);
        if (!navigator.onLine || socket) return; // The network's return calls again.
        usedToken = getToken();
        const query = new URLSearchParams({ deviceId, token: usedToken });
        socket = new WebSocket(`${location.origin.replace('http', 'ws')}/__local/push?${query}`);
        socket.onmessage = ({ data }) => handleMessage(JSON.parse(data));
        socket.onclose = () => {
          socket = undefined;
          waiting = setTimeout(connect, reconnectAfter);
        };
      }

      connect();
      window.addEventListener('online', connect);
      // Another tab has given the token back, and somebody has signed in there since.
      const stopToken = pushToken.subscribe((token) => {
        if (token && token !== usedToken) socket?.close();
      });
      return () => {
        stopToken();
        window.removeEventListener('online', connect);
        clearTimeout(waiting);
        if (socket) socket.onclose = null;
        socket?.close();
      };
    }
  };
}

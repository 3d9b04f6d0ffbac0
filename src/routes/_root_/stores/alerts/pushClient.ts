import * as env from '$app/env/public';
import { dev } from '$app/env';
import { on } from 'svelte/events';
import { loadMessaging } from '../services/backend.ts';
import type { PushClient, PushMessage } from './pushTypes.ts';

/*
 * How pushes reach an open page: from Firebase Cloud Messaging, or, with the local backend, through a socket that needs
 * neither the internet nor a permission.
 */

let worker: ServiceWorkerRegistration | undefined;

/** The worker that receives pushes while no page is open. */
async function registerWorker(): Promise<ServiceWorkerRegistration> {
  if (worker) {
    void worker.update().catch(() => {}); // The present one goes on working.
    return worker;
  }
  await navigator.serviceWorker.register('/firebase-messaging-sw.js', {
    scope: '/',
    updateViaCache: 'none',
    type: dev ? 'module' : 'classic'
  });
  return (worker = await navigator.serviceWorker.ready);
}

/** Some browsers leave the push client's own memory damaged behind. */
const isDamaged = ({ name, message }: Error) =>
  name === 'NotFoundError' || message.includes('not a known object store');

async function deletePushMemory(): Promise<void> {
  for (const { name } of await indexedDB.databases()) {
    if (!name?.includes('firebase-messaging')) continue;
    await new Promise((resolve) => {
      const deleting = indexedDB.deleteDatabase(name);
      deleting.onsuccess = deleting.onerror = deleting.onblocked = resolve;
    });
  }
}

/** The local backend delivers without asking. */
export const isPushAllowed = () =>
  env.PUBLIC_BACKEND === 'local' || ('Notification' in window && Notification.permission === 'granted');

async function openFirebaseClient(): Promise<PushClient | null> {
  const messaging = await loadMessaging();
  if (!messaging) return null;
  const client = messaging.getMessagingInstance();
  return {
    async getToken() {
      // To ask for a token asks for the permission, too, and the user would not know what for.
      if (!isPushAllowed()) return null;
      const serviceWorkerRegistration = await registerWorker();
      const request = () =>
        messaging.getToken(client, { vapidKey: env.PUBLIC_FIREBASE_VAPID_KEY, serviceWorkerRegistration });
      try {
        return await request();
      } catch (error) {
        if (!isDamaged(error as Error)) throw error;
        await deletePushMemory();
        return request();
      }
    },
    onMessage(handleMessage) {
      const stops = [
        messaging.onMessage(client, handleMessage),
        // While nobody sees the page, the worker passes messages on.
        on(navigator.serviceWorker, 'message', (event) => {
          const { unseenPush } = ((event as MessageEvent).data ?? {}) as { unseenPush?: PushMessage };
          if (unseenPush) handleMessage(unseenPush);
        })
      ];
      return () => {
        for (const stop of stops) stop();
      };
    }
  };
}

/**
 * Gives up this browser's address for pushes: what is still sent to it reaches nobody. The browser does that by itself.
 * Firebase's own way asks its server first, and on a bad line everything would go on showing.
 */
export async function returnPushToken(): Promise<void> {
  if (!('serviceWorker' in navigator)) return;
  if (env.PUBLIC_BACKEND === 'cloud') {
    const registration = await navigator.serviceWorker.getRegistration();
    // Safari has push only for an app on the home screen.
    await (await registration?.pushManager?.getSubscription())?.unsubscribe();
  } else {
    const { returnLocalToken } = await import('./local/push.ts');
    returnLocalToken();
  }
}

/** Null in a browser without service workers. */
export async function openPushClient(deviceId: string): Promise<PushClient | null> {
  if (!('serviceWorker' in navigator)) return null;
  if (env.PUBLIC_BACKEND === 'cloud') return openFirebaseClient();
  registerWorker().catch((error) => console.warn('[_root_/stores/push] No service worker:', error));
  const { openLocalPush } = await import('./local/push.ts');
  return openLocalPush(deviceId);
}

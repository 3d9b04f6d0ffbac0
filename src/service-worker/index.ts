import { initializeApp } from 'firebase/app';
import { getMessaging, onBackgroundMessage, type MessagePayload } from 'firebase/messaging/sw';
import * as env from '$app/env/public';
import { self } from '$app/service-worker';

/*
 * Receives pushes while no page of the app is open, and leads a press on a notification to the alert. It shows no
 * notification of its own.
 */

const SW_VERSION = '1.0.4';
console.log(`[firebase-messaging-sw] ${SW_VERSION}`);

const alertPage = '/app/senior/routine/';
const answers: Record<string, string> = { take: 'taken', snooze: 'snoozed', skip: 'skipped' };

const findWindows = () => self.clients.matchAll({ type: 'window', includeUncontrolled: true });

/** Leads the first window that lets itself be led; a page that this worker doesn't control refuses. */
async function openAlert(address: string): Promise<void> {
  for (const window of await findWindows()) {
    if (!new URL(window.url).pathname.startsWith('/app/')) continue;
    try {
      await window.navigate(address);
    } catch {
      continue;
    }
    await window.focus();
    return;
  }
  await self.clients.openWindow(address);
}

self.addEventListener('install', () => void self.skipWaiting());
self.addEventListener('activate', (event) => event.waitUntil(self.clients.claim()));

/** Where the push client shows a message's words, it puts the message itself beside them. */
type Shown = { scheduleId?: string; FCM_MSG?: { data?: { scheduleId?: string } } };

// Before the push client's own, which would stop the event.
self.addEventListener('notificationclick', (event) => {
  event.notification.close();
  const { FCM_MSG: message, scheduleId = message?.data?.scheduleId } = (event.notification.data ?? {}) as Shown;
  const query = new URLSearchParams();
  if (scheduleId) query.set('alertScheduleId', scheduleId);
  if (scheduleId && answers[event.action]) query.set('alertAction', answers[event.action]!);
  event.waitUntil(openAlert(scheduleId ? `${alertPage}?${query}` : alertPage));
});

async function handleBackgroundMessage(message: MessagePayload): Promise<void> {
  const windows = await findWindows();
  // The push client tells only pages in sight. On the others its reader finds it when they come back.
  for (const window of windows) window.postMessage({ unseenPush: message });
  const isInForeground = windows.some(({ visibilityState }) => visibilityState === 'visible');
  console.log('[firebase-messaging-sw]', isInForeground ? 'The app is open.' : 'Notifications are disabled.', message);
}

const app = initializeApp({
  apiKey: env.PUBLIC_FIREBASE_API_KEY,
  projectId: env.PUBLIC_FIREBASE_PROJECT_ID,
  messagingSenderId: env.PUBLIC_FIREBASE_MESSAGING_SENDER_ID,
  appId: env.PUBLIC_FIREBASE_APP_ID
});
onBackgroundMessage(getMessaging(app), handleBackgroundMessage);

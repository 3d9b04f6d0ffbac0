import { getMessaging, type Messaging } from 'firebase/messaging';
import { app } from './app.ts';

export { getToken, onMessage } from 'firebase/messaging';

let messaging: Messaging | undefined;

/** The push client, made when it is first needed: making it fails in browsers without push. */
export function getMessagingInstance(): Messaging {
  if (!app) throw new Error('Firebase app not initialized');
  return (messaging ??= getMessaging(app));
}

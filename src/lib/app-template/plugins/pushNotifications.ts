import { registerPlugin } from '@capacitor/core';
import type { PluginWithEvents } from './listenToPlugin.ts';

interface PushNotificationsPlugin extends PluginWithEvents<{
  registration: { value: string };
  registrationError: { error: string };
}> {
  /** One of the two events tells how it went. Asks nobody for permission. */
  register(): Promise<void>;
  checkPermissions(): Promise<{ receive: 'granted' | 'denied' | 'prompt' | 'prompt-with-rationale' }>;
}

/** The phone's own registration for pushes. Native only. */
export const PushNotifications = registerPlugin<PushNotificationsPlugin>('PushNotifications');

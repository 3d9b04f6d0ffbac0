import { initializeAnalytics, isSupported } from 'firebase/analytics';
import * as env from '$app/env/public';
import { app } from './app.ts';

export { logEvent, setUserId } from 'firebase/analytics';

/** Null where nothing is measured: without a measurement id, or in a browser that doesn't allow it. */
export async function openAnalytics() {
  if (!app || !env.PUBLIC_FIREBASE_MEASUREMENT_ID || !(await isSupported())) return null;
  // Without its query: the address of the new-password page holds a token.
  return initializeAnalytics(app, { config: { page_location: location.origin + location.pathname } });
}

import { getAnalytics, isSupported } from 'firebase/analytics';
import * as env from '$app/env/public';
import { app } from './app.ts';

export { logEvent, setUserId } from 'firebase/analytics';

/** Null where nothing is measured: without a measurement id, or in a browser that doesn't allow it. */
export async function openAnalytics() {
  return app && env.PUBLIC_FIREBASE_MEASUREMENT_ID && (await isSupported()) ? getAnalytics(app) : null;
}

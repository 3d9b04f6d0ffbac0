import { getApps, initializeApp, type FirebaseApp } from 'firebase/app';
import { browserLocalPersistence, connectAuthEmulator, indexedDBLocalPersistence, initializeAuth } from 'firebase/auth';
import * as env from '$app/env/public';

/** One failing step must not take the others along: its handle stays absent. */
export function setUp<Handle>(step: () => Handle): Handle | null {
  try {
    return step();
  } catch {
    return null;
  }
}

/** The local backend answers on the page's own origin; null in a build for the hosted one. */
export const localHost = env.PUBLIC_BACKEND === 'local' ? location.hostname : null;
export const localPort = Number(location.port || (location.protocol === 'https:' ? 443 : 80));

/*
 * A browser may show the TV's pages too, and a TV signs in anonymously. Under a name of its own it can neither take
 * over a member's session nor end it.
 */
const name = location.pathname.startsWith('/tv/') ? 'tv' : undefined;

export const app: FirebaseApp | null = setUp(
  () =>
    getApps()[0] ??
    initializeApp(
      {
        apiKey: env.PUBLIC_FIREBASE_API_KEY,
        authDomain: env.PUBLIC_FIREBASE_AUTH_DOMAIN,
        databaseURL: env.PUBLIC_FIREBASE_DATABASE_URL || undefined,
        projectId: env.PUBLIC_FIREBASE_PROJECT_ID,
        storageBucket: env.PUBLIC_FIREBASE_STORAGE_BUCKET,
        messagingSenderId: env.PUBLIC_FIREBASE_MESSAGING_SENDER_ID,
        appId: env.PUBLIC_FIREBASE_APP_ID,
        measurementId: env.PUBLIC_FIREBASE_MEASUREMENT_ID
      },
      name
    )
);

let noteQuestion = () => {};
/** The stored session has been read, and the identity service is being asked about it; or there is none. */
export const sessionUnderWay = new Promise<void>((resolve) => (noteQuestion = resolve));

/**
 * At the start the identity service is asked about the stored user, who is signed out for any answer but "yes", also for
 * "out of order". A TV would come back as a stranger, without its seniors. So until then an outage counts as no network.
 */
function outlastOutage(started: Promise<void>): void {
  const { fetch } = globalThis;
  globalThis.fetch = async (address, options) => {
    const isForIdentity = /(identitytoolkit|securetoken)\./.test(String(address));
    if (isForIdentity) noteQuestion();
    const response = await fetch(address, options);
    const isOutage = response.status >= 500 || response.status === 408 || response.status === 429;
    if (isOutage && isForIdentity) throw new TypeError('Failed to fetch');
    return response;
  };
  void started.finally(() => {
    globalThis.fetch = fetch;
    noteQuestion();
  });
}

/*
 * Set up together with the app, because the other services send their first requests without a user when identity is
 * not there yet. Without a resolver for popups: it would load a script from the internet at once.
 */
export const auth = setUp(() => {
  const service = initializeAuth(app!, { persistence: [indexedDBLocalPersistence, browserLocalPersistence] });
  if (localHost) connectAuthEmulator(service, location.origin, { disableWarnings: true });
  outlastOutage(service.authStateReady());
  return service;
});

/*
 * Safari keeps a page that was left as it stood, also in the middle of reading its session, which the identity service
 * does all the time. Until that page is thrown away, every later one would wait for its own session. So a page that is
 * kept breaks such transactions off, and the service repeats them if it comes back.
 */
setUp(() => {
  const running = new Set<IDBTransaction>();
  const { transaction: begin } = IDBDatabase.prototype;
  IDBDatabase.prototype.transaction = function (...request) {
    const transaction = begin.apply(this, request);
    running.add(transaction);
    for (const end of ['complete', 'abort']) transaction.addEventListener(end, () => running.delete(transaction));
    return transaction;
  };
  window.addEventListener('pagehide', ({ persisted }) => {
    if (!persisted) return;
    for (const transaction of running) setUp(() => transaction.abort()); // One that is about to end refuses.
  });
});

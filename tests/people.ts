// Accounts for tests, made and signed in without the screens that people use for it.
import { randomUUID } from 'node:crypto';
import type { Page } from '@playwright/test';
import type { Backend, Fields } from './backend.ts';

export type Account = { uid: string; email: string; password: string; idToken: string; refreshToken: string };

export async function createAccount(backend: Backend, profile: Fields): Promise<Account> {
  const email = `${randomUUID().slice(0, 8)}@example.com`;
  const password = randomUUID();
  const session = await backend.request<{ localId: string; idToken: string; refreshToken: string }>(
    'POST',
    '/identitytoolkit.googleapis.com/v1/accounts:signUp?key=local',
    { email, password, returnSecureToken: true }
  );
  const uid = session.localId;
  await backend.documents.set(`profiles/${uid}`, {
    id: uid,
    email,
    nickname: 'Anna',
    createdAt: new Date().toISOString(),
    ...profile
  });
  return { uid, email, password, idToken: session.idToken, refreshToken: session.refreshToken };
}

/** Leaves in the browser what the identity service's SDK keeps there after a sign-in. */
export async function keepSignedIn(page: Page, { uid, email, idToken, refreshToken }: Account): Promise<void> {
  const user = {
    uid,
    email,
    emailVerified: false,
    isAnonymous: false,
    providerData: [{ providerId: 'password', uid: email, email, displayName: null, phoneNumber: null, photoURL: null }],
    stsTokenManager: { refreshToken, accessToken: idToken, expirationTime: Date.now() + 3_600_000 },
    createdAt: String(Date.now()),
    lastLoginAt: String(Date.now()),
    apiKey: 'local',
    appName: '[DEFAULT]'
  };
  await page.route('**/sign-in', (route) => route.fulfill({ contentType: 'text/html', body: '' }));
  await page.goto('/sign-in');
  await page.evaluate(
    (value) =>
      new Promise<void>((resolve, reject) => {
        const opening = indexedDB.open('firebaseLocalStorageDb', 1);
        opening.onupgradeneeded = () =>
          opening.result.createObjectStore('firebaseLocalStorage', { keyPath: 'fbase_key' });
        opening.onerror = () => reject(opening.error);
        opening.onsuccess = () => {
          const writing = opening.result.transaction('firebaseLocalStorage', 'readwrite');
          const key = `firebase:authUser:${value.apiKey}:${value.appName}`;
          writing.objectStore('firebaseLocalStorage').put({ fbase_key: key, value });
          writing.onerror = () => reject(writing.error);
          writing.oncomplete = () => (opening.result.close(), resolve());
        };
      }),
    user
  );
  await page.unroute('**/sign-in');
  await page.goto('about:blank');
}

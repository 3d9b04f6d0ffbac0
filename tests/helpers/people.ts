// Accounts for tests, made and signed in without the screens that people use for it.
import { randomUUID } from 'node:crypto';
import type { Page } from '@playwright/test';
import type { DemoName } from '../../backend/demo/family.ts';
import type { DemoAccount } from '../../backend/demo/index.ts';
import { newLink, newProfile } from '../../backend/seed.ts';
import type { Backend, Fields } from './backend.ts';

export type Role = 'senior' | 'caregiver' | 'both';
export type Account = { uid: string; email: string; password: string; idToken: string; refreshToken: string };

/** An account with a whole profile; `profile` replaces single fields of it. */
export async function createAccount(backend: Backend, role?: Role, profile?: Fields): Promise<Account> {
  const email = `${randomUUID().slice(0, 8)}@example.com`;
  const password = randomUUID();
  const { localId: uid, ...session } = await backend.request<{
    localId: string;
    idToken: string;
    refreshToken: string;
  }>('POST', '/identitytoolkit.googleapis.com/v1/accounts:signUp?key=local', {
    email,
    password,
    returnSecureToken: true
  });
  const person = {
    role: role ?? '',
    email,
    nickname: 'Anna',
    isSenior: role === 'senior' || role === 'both',
    isCaregiver: role === 'caregiver' || role === 'both'
  };
  const { now } = await backend.request<{ now: string }>('GET', '/__local/clock');
  await backend.documents.set(`profiles/${uid}`, { ...newProfile(uid, person, new Date(now)), ...profile });
  return { uid, email, password, idToken: session.idToken, refreshToken: session.refreshToken };
}

/** Fills the backend with the people of `npm start`, unless they are there, and gives the account of one. */
export async function findDemoAccount(backend: Backend, name: DemoName): Promise<Account> {
  const accounts = await backend.request<DemoAccount[]>('POST', '/__local/demo');
  const { email, password } = accounts.find(({ email }) => email.startsWith(`${name}@`))!;
  const path = '/identitytoolkit.googleapis.com/v1/accounts:signInWithPassword?key=local';
  const session = await backend.request<Account & { localId: string }>('POST', path, { email, password });
  return { uid: session.localId, email, password, idToken: session.idToken, refreshToken: session.refreshToken };
}

/** Links two people with full access; `link` replaces single fields. */
export async function linkPeople(backend: Backend, senior: Account, caregiver: Account, link?: Fields): Promise<void> {
  const { now } = await backend.request<{ now: string }>('GET', '/__local/clock');
  const fields = { ...newLink(senior.uid, caregiver.uid, new Date(now)), ...link };
  await backend.documents.set(`profileLinks/${senior.uid}_${caregiver.uid}`, fields);
  await backend.documents.update(`profiles/${senior.uid}`, { totalLinks: 1, linkedCaregiverIds: [caregiver.uid] });
  await backend.documents.update(`profiles/${caregiver.uid}`, { totalLinks: 1 });
}

/** Opens the app as a caregiver who has taken over a senior's profile. Link the two first. */
export async function manageSenior(page: Page, backend: Backend, senior: Account, caregiver: Account): Promise<void> {
  const id = `${senior.uid}_${caregiver.uid}`;
  const link = { ...(await backend.documents.get(`profileLinks/${id}`)), id };
  await page.goto('/favicon.svg'); // A page without the app, which would settle the mode by itself.
  await page.evaluate(
    (stored) => {
      for (const [key, value] of Object.entries(stored)) localStorage.setItem(key, JSON.stringify(value));
    },
    {
      'stores.profile.activeSeniorProfileId': senior.uid,
      'stores.profileLinks.activeSeniorProfileLinkId': id,
      'stores.profileLinks.activeSeniorLink': link,
      'stores.profile.isCaregiverMode': false
    }
  );
  await page.goto('/app/dashboard/');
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
  // The app remembers who it was, too, and shows their pages before the identity service has answered.
  await page.evaluate((value) => localStorage.setItem('stores.auth.user', JSON.stringify(value)), {
    uid,
    email,
    displayName: null,
    phoneNumber: null,
    photoURL: null,
    providerData: [{ providerId: 'password' }]
  });
  await page.unroute('**/sign-in');
  await page.goto('about:blank');
}

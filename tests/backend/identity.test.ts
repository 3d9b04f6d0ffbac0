// Signing in with the real SDK, as the app has it set up, against the local identity service.
import type { Page } from '@playwright/test';
import type * as Auth from '#stores/services/firebase/auth.ts';
import type * as Database from '#stores/services/firebase/database.ts';
import { expect, test } from '../fixtures.ts';

declare const firebase: { auth: typeof Auth; database: typeof Database };

async function openSdk(page: Page) {
  await page.goto('/dev/firebase/');
  await page.waitForFunction(() => 'firebase' in window);
}

test('an e-mail account is made once and opens only with its password', async ({ page, allowErrors }) => {
  allowErrors(/400 \(Bad Request\)/);
  await openSdk(page);
  const codes = await page.evaluate(async () => {
    const { auth, createUserWithEmailAndPassword, signInWithEmailAndPassword, signOut } = firebase.auth;
    const outcome = (attempt: Promise<unknown>) =>
      attempt.then(
        () => 'ok',
        (error: { code: string }) => error.code
      );
    const register = (email: string, password: string) => createUserWithEmailAndPassword(auth!, email, password);
    return [
      await outcome(register('nobody', 'correct-1')),
      await outcome(register('mia@example.com', 'short')),
      await outcome(register('mia@example.com', 'correct-1')),
      await outcome(register('Mia@Example.com', 'correct-2')),
      await outcome(signOut(auth!)),
      await outcome(signInWithEmailAndPassword(auth!, 'mia@example.com', 'wrong-1')),
      await outcome(signInWithEmailAndPassword(auth!, 'stranger@example.com', 'correct-1')),
      await outcome(signInWithEmailAndPassword(auth!, 'mia@example.com', 'correct-1'))
    ];
  });
  expect(codes).toEqual([
    'auth/invalid-email',
    'auth/weak-password',
    'ok',
    'auth/email-already-in-use',
    'ok',
    'auth/invalid-credential',
    'auth/invalid-credential',
    'ok'
  ]);
  await openSdk(page);
  await expect.poll(() => page.evaluate(() => firebase.auth.auth!.currentUser?.email)).toBe('mia@example.com');
});

test('a phone signs in with the code from the SMS', async ({ page, backend, allowErrors }) => {
  allowErrors(/400 \(Bad Request\)/);
  await openSdk(page);
  await page.evaluate(async () => {
    const { auth, RecaptchaVerifier, signInWithPhoneNumber } = firebase.auth;
    const verifier = new RecaptchaVerifier(auth!, 'recaptcha', { size: 'invisible' });
    Object.assign(window, { sent: await signInWithPhoneNumber(auth!, '+15555550100', verifier) });
  });
  const sms = (await backend.outbox()).find(({ to }) => to === '+15555550100');
  const confirm = (code: string) =>
    page.evaluate((code) => {
      const { sent } = window as unknown as { sent: import('firebase/auth').ConfirmationResult };
      return sent.confirm(code).then(
        ({ user }) => user.phoneNumber,
        (error: { code: string }) => error.code
      );
    }, code);
  expect(await confirm(sms!.code === '000000' ? '111111' : '000000')).toBe('auth/invalid-verification-code');
  expect(await confirm(sms!.code!)).toBe('+15555550100');
});

test('a Google account leads to the same person every time, a TV to nobody in particular', async ({ page }) => {
  await openSdk(page);
  const [first, second, tv] = await page.evaluate(async () => {
    const { auth, GoogleAuthProvider, signInAnonymously, signInWithCredential, signOut } = firebase.auth;
    const body = JSON.stringify({ email: 'gina@example.com', name: 'Gina' });
    const chosen = await (await fetch('/__local/google-accounts', { method: 'POST', body })).json();
    const signIn = async () => {
      const { user } = await signInWithCredential(auth!, GoogleAuthProvider.credential(chosen.idToken));
      return {
        uid: user.uid,
        name: user.displayName,
        providers: user.providerData.map(({ providerId }) => providerId)
      };
    };
    const first = await signIn();
    await signOut(auth!);
    const second = await signIn();
    await signOut(auth!);
    return [first, second, (await signInAnonymously(auth!)).user.isAnonymous] as const;
  });
  expect(first).toMatchObject({ name: 'Gina', providers: ['google.com'] });
  expect(second).toEqual(first);
  expect(tv).toBe(true);
});

test('a new password keeps this session and ends the others', async ({ newPerson, backend }) => {
  const { page, email, password, ...anna } = await newPerson();
  await openSdk(page);
  const account = { email, password };
  const uid = await page.evaluate(async ({ email, password }) => {
    const { auth, EmailAuthProvider, reauthenticateWithCredential, updatePassword } = firebase.auth;
    await auth!.authStateReady();
    const user = auth!.currentUser!;
    await reauthenticateWithCredential(user, EmailAuthProvider.credential(email, password));
    await updatePassword(user, 'a new one');
    await user.getIdToken(true);
    return auth!.currentUser?.uid;
  }, account);
  expect(uid).toBe(anna.uid);

  const otherDevice = await fetch(`${backend.url}/securetoken.googleapis.com/v1/token`, {
    method: 'POST',
    body: new URLSearchParams({ grant_type: 'refresh_token', refresh_token: anna.refreshToken })
  });
  expect(await otherDevice.json()).toMatchObject({ error: { message: 'TOKEN_EXPIRED' } });
});

test('a device counts as present until its page is gone', async ({ newPerson, backend }) => {
  const [anna, ben] = await Promise.all([newPerson(), newPerson()]);
  const present = async () =>
    Object.keys((await backend.request<{ presence?: object }>('GET', '/__local/presence'))?.presence ?? {});
  const arrive = (page: Page, uid: string) =>
    page.evaluate(async (uid) => {
      await firebase.auth.auth!.authStateReady();
      const { onDisconnect, realtimeDb, ref, serverTimestamp, set } = firebase.database;
      const device = ref(realtimeDb!, `presence/${uid}/devices/1`);
      return onDisconnect(device)
        .remove()
        .then(() => set(device, serverTimestamp()))
        .then(
          () => 'ok',
          (error: { code: string }) => error.code
        );
    }, uid);

  await Promise.all([openSdk(anna.page), openSdk(ben.page)]);
  expect(await arrive(anna.page, anna.uid)).toBe('ok');
  expect(await arrive(ben.page, ben.uid)).toBe('ok');
  expect(await arrive(ben.page, anna.uid)).toBe('PERMISSION_DENIED');
  expect(await present()).toEqual(expect.arrayContaining([anna.uid, ben.uid]));
  await anna.page.close();
  await expect.poll(present).not.toContain(anna.uid);
  expect(await present()).toContain(ben.uid);
});

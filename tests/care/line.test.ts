// Between "online" and "offline": lines that are slow, silent, or lose the answers.
import type { Page } from '@playwright/test';
import { expect, linkPeople, test } from '../fixtures.ts';
import { cutOff, plainAddress, setLine } from '../helpers/lines.ts';

const stored = (page: Page, key: string) => page.evaluate((key) => JSON.parse(localStorage[key] ?? 'null'), key);

test('a slow line signs nobody out, a profile that is really gone does', async ({
  newPerson,
  backend,
  allowErrors
}) => {
  allowErrors(/40[034] .*documents:/, /ClientError/);
  const { page, context, uid } = await newPerson({ role: 'senior' });
  await page.goto('/app/dashboard/');
  await expect.poll(async () => (await backend.documents.get(`profiles/${uid}`))?.fcmTokens).toBeTruthy();
  const devicePath = `devices/${(await backend.documents.list('devices')).find((one) => JSON.stringify(one).includes(uid))!.id}`;
  const longAgo = new Date(0).toISOString();
  await page.goto('about:blank');
  await backend.documents.update(devicePath, { lastActive: longAgo });
  await backend.documents.update(`profiles/${uid}`, { nickname: 'Margaret' });

  const signIns = async () => (await backend.reports()).filter(({ body }) => body.tag === 'login');
  const { length: earlier } = await signIns();

  // The start knows the profile, and writes to it before the listener has answered.
  await setLine(context, 'slow');
  await page.goto('/app/dashboard/');
  await expect.poll(async () => (await stored(page, 'stores.profile'))?.nickname, { timeout: 30_000 }).toBe('Margaret');
  await expect.poll(async () => (await backend.documents.get(devicePath))!.lastActive).not.toBe(longAgo);
  await expect(page).toHaveURL(/dashboard/);

  await setLine(context, 'good');
  // Until the start has checked the profile, it would make a missing one anew.
  await expect.poll(async () => (await signIns()).at(-earlier - 1)?.body).toMatchObject({ profileUUIDs: [] });
  await backend.documents.delete(`profiles/${uid}`);
  await expect(page.getByText('You have been signed out.')).toBeVisible();
});

test('a routine whose saving fails is not sent later, and three tries make one', async ({
  newPerson,
  backend,
  allowErrors
}) => {
  allowErrors(/ClientError/, /40[09] .*documents:commit/);
  test.slow();
  const { page, context, uid } = await newPerson({ role: 'senior' });
  const routines = async () => (await backend.documents.list('routines')).filter((one) => one.seniorProfileId === uid);
  await page.goto('/app/senior/routine/add/medication/');
  await page.getByRole('button', { name: '+ Add medication' }).click();
  await page.getByLabel('Medication name').fill('Aspirin');
  await page.keyboard.press('Enter');
  const save = page.getByRole('button', { name: 'Save', exact: true });
  const failure = page.getByText("That didn't get through.");

  await setLine(context, 'silent');
  await save.click();
  await expect(failure).toBeVisible({ timeout: 30_000 });
  await setLine(context, 'good');
  await page.mouse.move(0, 0);
  await expect(failure).toHaveCount(0);
  expect(await routines()).toEqual([]);

  // The write arrives, its answer never does, and that holds up no further try.
  let isDeaf = true;
  await page.route(/documents:commit/, async (route) => {
    await (isDeaf ? route.fetch({ url: plainAddress(route.request()) }) : route.fallback());
  });
  await save.click();
  await expect(failure).toBeVisible({ timeout: 30_000 });
  expect(await routines()).toHaveLength(1);

  isDeaf = false;
  await save.click();
  await expect(page).not.toHaveURL(/add/);
  expect(await routines()).toMatchObject([{ meds: [{ name: 'Aspirin' }] }]);
});

test('a note that is sent again rings once', async ({ newPerson, backend }) => {
  const [senior, caregiver] = [await newPerson({ role: 'senior' }), await newPerson({ role: 'caregiver' })];
  await linkPeople(backend, senior, caregiver);
  for (const requestId of ['first', 'first', 'second']) {
    await fetch(`${backend.url}/demo-tovira/europe-west1/triggerNoteAlert`, {
      method: 'POST',
      headers: { authorization: `Bearer ${caregiver.idToken}`, 'content-type': 'application/json' },
      body: JSON.stringify({ data: { seniorProfileId: senior.uid, noteText: 'Call me', requestId } })
    });
  }
  const notes = await backend.documents.list('routineSchedules');
  expect(notes.filter((note) => note.seniorProfileId === senior.uid)).toHaveLength(2);
});

test('a dialog that is opened before the dialogs have arrived shows when they do', async ({
  page,
  backend,
  allowErrors
}) => {
  allowErrors(/503/, /ClientError/);
  const { promise: arrival, resolve: arrive } = Promise.withResolvers<void>();
  await page.route(/\/_app\/.*\.js/, async (route) => {
    const response = await route.fetch({ url: plainAddress(route.request()) });
    if ((await response.text()).includes('You have been signed out.')) await arrival;
    await route.fulfill({ response });
  });
  await backend.faults([{ path: '/api/tovira/request-password-otp', status: 503 }]);
  await page.goto('/members/login/password-recovery/forgot-password/');
  await page.getByRole('textbox').fill('anna@example.com');
  const refused = page.waitForEvent('console', (message) => message.text().includes('ClientError'));
  await page.getByRole('button', { name: 'Get PIN' }).click();
  await refused;
  arrive();
  await expect(page.getByRole('alertdialog')).toBeVisible();
  await page.unrouteAll({ behavior: 'ignoreErrors' });
});

test('a page back from the cache of the browser reads again by itself, and listens anew at once', async ({
  newPerson
}) => {
  const { page } = await newPerson({ role: 'senior' });
  const reads = /documents:runQuery/;
  await cutOff(page, reads);
  await page.goto('/app/senior/vitals/');
  await expect(page.getByText("Couldn't load the readings.")).toBeVisible();
  await page.unroute(reads);

  const newConnection = page.waitForRequest(/Listen\/channel\?VER=/, { timeout: 3000 });
  await page.evaluate(() => window.dispatchEvent(new PageTransitionEvent('pageshow', { persisted: true })));
  await newConnection;
  await expect(page.getByText("Couldn't load the readings.")).toBeHidden();
});

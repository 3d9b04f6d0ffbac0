// The start on every kind of device: what it is, its language and its texts.
import type { Page } from '@playwright/test';
import { expect, test } from '../fixtures.ts';
import { callsOf } from '../helpers/native.ts';
import { aRoutine } from '../helpers/records.ts';
import { expectStarted, heading, wide } from '../helpers/screen.ts';
import { control, openTv } from '../helpers/tv.ts';

test.use({ viewport: wide });

const language = (page: Page) => page.getByRole('button', { name: /^Language: / });

test('a first start without any network is in English, and asks nobody', async ({ page }) => {
  const requests: string[] = [];
  page.on('request', (request) => requests.push(request.url()));
  await page.addInitScript(() => Object.defineProperty(navigator, 'onLine', { get: () => false }));
  await page.goto('/');
  await expect(language(page)).toHaveAccessibleName('Language: English (US)');
  await page.waitForLoadState('networkidle');
  await expect(heading(page)).toHaveText(/^\s*Your pills/);
  await expect(page.getByText(/(SHARED|TOVIRA)\./)).toHaveCount(0);
  expect(requests.filter((url) => url.includes('/api/'))).toEqual([]);
});

test('a silent language service holds nobody up, and its texts come later', async ({ page }) => {
  const answer = Promise.withResolvers<void>();
  await page.route('**/api/multi/get-*', async (route) => {
    await answer.promise;
    if (!route.request().url().includes('suggested')) return route.continue();
    await route.fulfill({ json: { data: { languageCode: 'FR', ip: '203.0.113.7', countryCode: 'FR' } } });
  });
  const asked = page.waitForRequest('**/api/multi/get-*');
  await page.goto('/');
  await asked;
  await page.clock.fastForward(10_000);
  await expectStarted(page);
  await expect(heading(page)).toHaveText(/^\s*Your pills/);

  answer.resolve();
  await expect(heading(page)).toContainText('[FR] Your pills');
});

test('a new language shows in every tab, and stays', async ({ page, context, backend, allowErrors }) => {
  test.slow();
  const other = await context.newPage();
  const tabs = [page, other];
  for (const tab of tabs) {
    await tab.emulateMedia({ reducedMotion: 'reduce' }); // The page's scene costs much without a graphics card.
    await tab.goto('/');
    // The button takes no press while the first texts are loading, which can begin in the middle of one.
    await expect(async () => {
      if ((await language(tab).getAttribute('aria-expanded')) !== 'true') await language(tab).click();
      await expect(tab.getByRole('option', { name: /German|Deutsch/ })).toBeVisible({ timeout: 2000 });
    }).toPass();
  }
  // The second choice comes while the first one is still loading.
  const chosen = Promise.withResolvers<void>();
  await context.route('**/api/multi/get-lists*', (route) => chosen.promise.then(() => route.continue()));
  await page.getByRole('option', { name: /German|Deutsch/ }).click();
  await other.getByRole('option', { name: /French|Fran/ }).click();
  chosen.resolve();
  for (const tab of tabs) {
    await expect(heading(tab)).toContainText('[FR] Your pills');
    await expect(language(tab)).toHaveAccessibleName('Language: [FR] French (FR)');
    await expect(language(tab)).toBeEnabled(); // Its texts are stored.
  }
  expect(await context.cookies()).toContainEqual(expect.objectContaining({ name: 'lag', value: 'FR' }));

  allowErrors(/ClientError|status of 500/);
  await backend.faults([{ path: '/api', status: 500 }]);
  await page.reload();
  await expect(heading(page)).toContainText('[FR] Your pills');

  // The browser threw its database away, but not the rest.
  await backend.faults([]);
  await other.close();
  await page.goto('/favicon.svg');
  await page.evaluate(
    () => new Promise((resolve) => (indexedDB.deleteDatabase('tovira').onsuccess = () => resolve(0)))
  );
  await page.goto('/');
  await expect(heading(page)).toContainText('[FR] Your pills');
});

for (const { kind, type } of [
  { kind: 'phone', type: 'Mobile' },
  { kind: 'tablet', type: 'Tablet' },
  { kind: 'tv', type: 'TV' }
] as const) {
  test(`a ${kind} is known as what it is`, async ({ device, backend }) => {
    const page = await device(kind);
    if (kind === 'tv') {
      await openTv(page, '/tv/link-account/');
      await expect(control(page, 'qr-code-frame')).toContainText(/\d{4}/);
      await control(page, 'qr-code-frame').click();
      await expect.poll(() => callsOf(page, 'show')).toContainEqual({ text: 'Text copied to clipboard.' });
      await page.getByRole('button', { name: 'Switch to Light Theme' }).click();
    } else {
      await page.goto('/members/');
      await page.getByRole('button', { name: 'Switch to dark theme' }).click();
    }
    await expect
      .poll(async () => (await callsOf(page, 'setStyle')).at(-1)?.style)
      .toBe(kind === 'tv' ? 'LIGHT' : 'DARK');
    await expect.poll(() => callsOf(page, 'hide')).not.toHaveLength(0);

    await expect
      .poll(async () => (await callsOf(page, 'setStorageItem')).map((options) => options?.key))
      .toContain('multi.string.stringItems:v1');
    expect((await page.evaluate(() => indexedDB.databases())).map(({ name }) => name)).not.toContain('tovira');

    // Without the report of a new TV's registration, which has a tag.
    const statistics = async () =>
      (await backend.reports()).filter(
        ({ path, body }) => path === '/api/multi/activation-static' && body.appType === type && !body.tag
      ).length;
    const comeBack = () => page.evaluate(() => window.device.setActive(true));
    await expect.poll(statistics).toBe(1);
    await comeBack();
    await backend.advanceClock(61);
    expect(await statistics()).toBe(1);
    await comeBack();
    await expect.poll(statistics).toBe(2);
  });
}

test('a device that could not tell its id at first is not mixed up with others', async ({ device, allowErrors }) => {
  allowErrors(/The id is not ready/);
  const page = await device('phone');
  await page.addInitScript(() => {
    if (!sessionStorage.visited) window.device.reject('Device.getId', 'The id is not ready.');
    sessionStorage.visited = 'yes';
  });
  const visitor = () => page.evaluate(() => localStorage.getItem('config.nativeVisitorId:v1'));
  await page.goto('/members/');
  await expectStarted(page);
  expect(await visitor()).toBeNull();

  await page.evaluate(() => window.device.answer('Device.getId'));
  await page.reload();
  await expect.poll(visitor).toMatch(/^"MOBILE:.{36}"$/);
});

test('a phone whose system gives no answer opens all the same, and rings', async ({ newPerson, backend }) => {
  const { page, uid } = await newPerson({ role: 'senior', device: 'phone' });
  await backend.documents.set('routines/pills', aRoutine(uid, 'Ramipril'));
  await page.addInitScript(() => {
    const silence = new Promise(() => {});
    for (const method of ['Essentials.getDeviceInfo', 'Essentials.getPermissionStates']) {
      window.device.answer(method, silence);
    }
  });
  await page.goto('/app/dashboard/');
  await expect(page.getByText('Ramipril').first()).toBeAttached();
  await expectStarted(page);
  await expect.poll(() => callsOf(page, 'syncAllRoutines')).toMatchObject([{ routines: [{ title: 'Ramipril' }] }]);
  await expect(async () => {
    await page.clock.fastForward(5000);
    expect((await callsOf(page, 'setStorageItem')).map(({ key }) => key)).toContain('multi.string.stringItems:v1');
  }).toPass();
});

test('a TV reports a failure under its plain group', async ({ device, backend, allowErrors }) => {
  allowErrors(/loadAppInfo/);
  const page = await device('tv');
  await page.addInitScript(() => window.device.reject('App.getInfo', 'No answer'));
  await page.goto('/tv/');
  const findReport = async () => (await backend.reports()).find(({ body }) => body.command === 'LOAD_APP_INFO')?.body;
  await expect.poll(findReport).toMatchObject({ group: 'SYSTEM_ERRORS', value: 'No answer' });
});

/*
 * Checks how /dev/device/ starts, which language it takes, and how it behaves on a phone, a tablet
 * and a TV. The label Start turning to "Ready" is the signal that most steps wait for before they
 * look at texts, storage or calls. Browser tests shape the network through routes and backend
 * faults; native ones get their page from the device fixture, where window.device records plugin
 * calls and decides their answers.
 */
import type { Page } from '@playwright/test';
import { expect, test } from './fixtures.ts';

const address = '/dev/device/';
const start = (page: Page) => page.getByLabel('Start');
const copyButton = (page: Page, label: string) => page.getByRole('button', { name: label, exact: true });

test('a first start without any network is in English, and asks nobody', async ({ page }) => {
  const requests: string[] = [];
  // Listening starts before the page is opened, so that requests of the very first load are
  // counted too.
  page.on('request', (request) => requests.push(request.url()));
  // Only the browser's word about the network changes. The connection itself works, or the page
  // could not be loaded.
  await page.addInitScript(() => Object.defineProperty(navigator, 'onLine', { get: () => false }));
  await page.goto(address);
  await expect(start(page)).toHaveText('Ready');
  await expect(copyButton(page, 'Copy')).toBeVisible();
  await expect(page.getByText(/(SHARED|TOVIRA)\./)).toHaveCount(0);
  expect(requests.filter((url) => url.includes('/api/'))).toEqual([]);
});

test('a silent language service holds nobody up, and its texts come later', async ({ page }) => {
  // All matching requests wait for this one promise and stay unanswered until the test resolves
  // it.
  const answer = Promise.withResolvers<void>();
  await page.route('**/api/multi/get-*', async (route) => {
    await answer.promise;
    // Only the request for a suggested language gets a made-up answer, French; the others go on to
    // the backend.
    if (!route.request().url().includes('suggested')) return route.continue();
    await route.fulfill({ json: { data: { languageCode: 'FR', ip: '203.0.113.7', countryCode: 'FR' } } });
  });
  // The wait is set up before the page opens and awaited after it, since the request may be sent
  // while goto is still running.
  const asked = page.waitForRequest('**/api/multi/get-*');
  await page.goto(address);
  await asked;
  await expect(start(page)).toHaveText('Starting');
  // The requests are still held here, so "Ready" can only come from the page giving up its wait.
  await page.clock.fastForward(10_000);
  await expect(start(page)).toHaveText('Ready');
  await expect(copyButton(page, 'Copy')).toBeVisible();

  answer.resolve();
  await expect(copyButton(page, '[FR] Copy')).toBeVisible();
});

test('a new language shows in every tab, and stays', async ({ page, context, backend, allowErrors }) => {
  const other = await context.newPage();
  const tabs = [page, other];
  for (const tab of tabs) {
    await tab.goto(address);
    await expect(start(tab)).toHaveText('Ready');
  }
  // The second choice comes while the first one is still loading.
  await backend.faults([{ path: '/api/multi/get-lists', delayMs: 300 }]);
  // German is chosen in one tab and French in the other. Both must end in French, so lists that
  // arrive late for the first choice may not replace the second.
  await page.getByLabel('Language').selectOption('DE');
  await other.getByLabel('Language').selectOption('FR');
  for (const tab of tabs) {
    await expect(copyButton(tab, '[FR] Copy')).toBeVisible();
    await expect(tab.getByLabel('Language').locator('option:checked')).toHaveText('[FR] French');
  }
  expect(await context.cookies()).toContainEqual(expect.objectContaining({ name: 'lag', value: 'FR' }));

  allowErrors(/ClientError|status of 500/);
  // Every call under /api now fails, so the French text after the reload has to come from what the
  // browser kept.
  await backend.faults([{ path: '/api', status: 500 }]);
  await page.reload();
  await expect(start(page)).toHaveText('Ready');
  await expect(copyButton(page, '[FR] Copy')).toBeVisible();

  // The browser threw its database away, but not the rest.
  await backend.faults([]);
  // A database is not deleted while a connection to it is open, so the second tab goes first. The
  // evaluate below doesn't wait for the deletion; a connection this page still holds ends with the
  // reload.
  await other.close();
  await page.evaluate(() => indexedDB.deleteDatabase('tovira'));
  await page.reload();
  await expect(copyButton(page, '[FR] Copy')).toBeVisible();
});

for (const { kind, type } of [
  { kind: 'phone', type: 'Mobile' },
  { kind: 'tablet', type: 'Tablet' },
  { kind: 'tv', type: 'TV' }
] as const) {
  test(`a ${kind} is known as what it is`, async ({ device, backend }) => {
    const page = await device(kind);
    // The calls live in the page, so the filter runs there, and the method name is handed over as
    // an argument because the function can't reach variables of the test.
    const calls = (method: string) =>
      page.evaluate((method) => window.device.calls.filter((call) => call.method === method), method);
    await page.goto(address);
    await expect(start(page)).toHaveText('Ready');
    await expect(page.getByLabel('Interface')).toHaveText(type);
    expect(await calls('hide')).not.toEqual([]);

    await page.getByRole('button', { name: 'Switch the theme' }).click();
    const styles = async () => (await calls('setStyle')).map(({ options }) => options.style);
    // The style may have been set before the click, so only the latest call counts.
    await expect.poll(async () => (await styles()).at(-1)).toBe('DARK');

    await expect
      .poll(async () => (await calls('setStorageItem')).map(({ options }) => options.key))
      .toContain('multi.string.stringItems:v1');
    // In the native shell the texts go to the device's storage, as the key above shows, and no
    // IndexedDB may be created beside it.
    expect(await page.evaluate(() => indexedDB.databases())).toEqual([]);

    await page.getByRole('button', { name: 'Copy' }).click();
    await expect
      .poll(() => calls('show'))
      .toContainEqual(expect.objectContaining({ options: { text: 'Copied the code to clipboard.' } }));

    const statistics = async () =>
      (await backend.reports()).filter(
        ({ path, body }) => path === '/api/multi/activation-static' && body.appType === type
      ).length;
    const comeBack = () => page.evaluate(() => window.device.setActive(true));
    await expect.poll(statistics).toBe(1);
    // A return right after the start adds nothing, and neither do 61 minutes by themselves: the
    // count stays 1. Only the return after them makes it 2.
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
    // sessionStorage outlives a reload in the same tab, so the refusal is set up on the first load
    // only.
    if (!sessionStorage.visited) window.device.reject('Device.getId', 'The id is not ready.');
    sessionStorage.visited = 'yes';
  });
  const visitor = () => page.evaluate(() => localStorage.getItem('config.nativeVisitorId:v1'));
  await page.goto(address);
  await expect(start(page)).toHaveText('Ready');
  // An id that could not be read must leave nothing behind, or the next start would take the
  // stored value for a real one.
  expect(await visitor()).toBeNull();

  await page.evaluate(() => window.device.answer('Device.getId'));
  await page.reload();
  await expect(start(page)).toHaveText('Ready');
  // The value is stored as JSON, hence the quotation marks around the prefix and the 36 characters
  // of the id.
  expect(await visitor()).toMatch(/^"MOBILE:.{36}"$/);
});

test('a TV reports a failure under its plain group', async ({ device, backend, allowErrors }) => {
  allowErrors(/loadAppInfo/);
  const page = await device('tv');
  await page.addInitScript(() => window.device.reject('App.getInfo', 'No answer'));
  await page.goto('/tv/');
  const findReport = async () => (await backend.reports()).find(({ body }) => body.command === 'LOAD_APP_INFO')?.body;
  // Until the report arrives findReport gives undefined and the poll goes on. In a browser the
  // same group carries the prefix ERROR_, as the core tests expect.
  await expect.poll(findReport).toMatchObject({ group: 'SYSTEM_ERRORS', value: 'No answer' });
});

/*
 * Drives the page at /dev/core/ through its buttons and labels: a count shared by tabs, life
 * without storage, failure reports, a link that is called off, notices in the address and keyboard
 * focus. The fixtures supply the pages and the backend, install a controllable clock in each
 * context, and fail a test for an error it has not allowed. So tests that provoke errors pass
 * their patterns to allowErrors, and delays are jumped through page.clock instead of being waited
 * out.
 */
import type { Page } from '@playwright/test';
import { expect, test } from './fixtures.ts';
import { setLine } from './lines.ts';
import { createAccount } from './people.ts';

const press = (page: Page, name: string) => page.getByRole('button', { name, exact: true }).click();
const counted = (page: Page) => page.getByLabel('Counted');

test('two tabs follow each other, and a reload keeps the value', async ({ context, page }) => {
  // Both tabs belong to one context and so share its storage; a tab of another context could not
  // follow the count.
  const other = await context.newPage();
  for (const tab of [page, other]) await tab.goto('/dev/core/');
  await press(page, 'Count');
  await expect(counted(other)).toHaveText('1');
  await press(other, 'Count');
  await expect(counted(page)).toHaveText('2');
  await page.reload();
  await expect(counted(page)).toHaveText('2');
});

test('works without any storage, also for a member', async ({ page, backend, allowErrors }) => {
  allowErrors(/storage/i, /400 .*documents:commit/);
  // An init script runs before the page's own scripts and again on every navigation, so the login
  // and the member pages find the storage blocked too.
  await page.addInitScript(() => {
    for (const name of ['localStorage', 'sessionStorage', 'indexedDB']) {
      Object.defineProperty(window, name, {
        configurable: true,
        get() {
          throw new DOMException('The storage is blocked.', 'SecurityError');
        }
      });
    }
  });
  await page.goto('/dev/core/');
  await press(page, 'Count');
  await press(page, 'Count');
  await expect(counted(page)).toHaveText('2');
  await press(page, 'Switch the theme');
  await expect(page.locator('html')).toHaveClass(/dark/);

  const { email, password } = await createAccount(backend, 'senior');
  await page.goto('/members/login/email/');
  await page.getByLabel('Email').fill(email);
  await page.getByLabel('Password', { exact: true }).fill(password);
  await press(page, 'Login');
  await page.getByRole('link', { name: 'Routine', exact: true }).click();
  await page.waitForURL('**/app/senior/routine/');
});

test('a failure is reported once, and only while the page is visible', async ({ page, backend, allowErrors }) => {
  allowErrors(/asked for/);
  const reports = async () =>
    (await backend.reports()).filter(({ body }) => body.command === 'FAIL').map(({ body }) => body);
  const show = (state: DocumentVisibilityState) =>
    page.evaluate((visibilityState) => {
      // An own property hides the browser's read-only value, and configurable lets the second call
      // replace it. Redefining it fires nothing, hence the event by hand.
      Object.defineProperty(document, 'visibilityState', { value: visibilityState, configurable: true });
      document.dispatchEvent(new Event('visibilitychange'));
    }, state);

  await page.goto('/dev/core/');
  await show('hidden');
  for (let time = 0; time < 3; time++) await press(page, 'Fail');
  // Timers due within a second get their chance here; otherwise the empty list could merely mean
  // that a report was still waiting.
  await page.clock.fastForward(1000);
  expect(await reports()).toEqual([]);

  await show('visible');
  // The array must match in full, so three failures have to end up as a single report.
  await expect.poll(reports).toEqual([expect.objectContaining({ group: 'ERROR_SYSTEM_ERRORS' })]);
  const [report] = await reports();
  expect(JSON.parse(String(report!.description)).error.params).toEqual({ password: '[hidden]' });
});

test('knows that there is no network, and that leaving was called off', async ({ context, page }) => {
  await page.goto('/dev/core/');
  // With this checked, the click below must not leave the page: the State label is still read
  // afterwards.
  await page.getByLabel('Stay here').check();
  await page.getByRole('link', { name: 'All pages' }).click();
  await expect(page.getByLabel('State')).toHaveText('online');
  await setLine(context, 'off');
  await expect(page.getByLabel('State')).toHaveText('offline');
});

test('a notice in the address is shown once, as plain text', async ({ page }) => {
  // The search for this exact text succeeds only if the tags appear as characters; rendered as
  // markup, the text would read "Ann is here".
  const notice = JSON.stringify({ id: 7, message: '<b>Ann</b> is here' });
  await page.goto(`/dev/core/?notice=${encodeURIComponent(notice)}`);
  await expect(page.getByText('<b>Ann</b> is here')).toBeVisible();
  await page.reload();
  // The page has to be up first, because toBeHidden passes at once on a page that has drawn
  // nothing yet.
  await expect(page.getByRole('button', { name: 'Count' })).toBeVisible();
  await expect(page.getByText('is here')).toBeHidden();
});

test('the focus waits for its target and goes round inside the newest trap', async ({ page }) => {
  const focused = page.locator(':focus');
  await page.goto('/dev/core/');
  await press(page, 'Open a dialog and focus its second button');
  await page.clock.runFor(1000);
  await expect(focused).toHaveText('Second');

  // Each row starts where the last one ended. From Second, down gives Third, down again wraps to
  // First, and Shift+Tab wraps back to Third.
  for (const [key, name] of [
    ['ArrowDown', 'Third'],
    ['ArrowDown', 'First'],
    ['Shift+Tab', 'Third'],
    ['Home', 'First'],
    ['End', 'Third']
  ] as const) {
    await page.keyboard.press(key);
    await expect(focused).toHaveText(name);
  }

  await press(page, 'Second');
  await press(page, 'Third');
  await page.clock.runFor(200);
  await expect(focused).toHaveText('Close');
  await page.keyboard.press('Tab');
  await expect(focused).toHaveText('Close');

  // Enter works the focused Close button. Landing on First afterwards shows that the older dialog
  // holds the focus again.
  await page.keyboard.press('Enter');
  await page.keyboard.press('Tab');
  await expect(focused).toHaveText('First');
});

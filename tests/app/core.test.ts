import { expect, test } from '../fixtures.ts';
import { createAccount } from '../helpers/people.ts';
import { press } from '../helpers/screen.ts';

test('works without any storage, also for a member', async ({ page, backend, allowErrors }) => {
  allowErrors(/storage/i, /400 .*documents:commit/);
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
  await page.goto('/members/');
  await press(page, 'Switch to dark theme');
  await expect(page.locator('html')).toHaveClass(/dark/);

  const { email, password } = await createAccount(backend, 'senior');
  await page.goto('/members/login/email/');
  await page.getByLabel('Email').fill(email);
  await page.getByLabel('Password', { exact: true }).fill(password);
  await press(page, 'Login');
  await page.getByRole('link', { name: 'Routine', exact: true }).click();
  await page.waitForURL('**/app/senior/routine/');
});

test('a notice in the address is shown once, as plain text', async ({ page }) => {
  const notice = JSON.stringify({ id: 7, message: '<b>Ann</b> is here' });
  await page.goto(`/members/?notice=${encodeURIComponent(notice)}`);
  await expect(page.getByText('<b>Ann</b> is here')).toBeVisible();
  await page.reload();
  await expect(page.getByRole('region', { name: /^Notifications/ })).toBeAttached();
  await expect(page.getByText('is here')).toBeHidden();
});

// The browser's Back and the keyboard: where they lead, and what they must not lose.
import type { Page } from '@playwright/test';
import { newRoutine } from '../../backend/seed.ts';
import { expect, test } from '../fixtures.ts';
import { holdBackCode } from '../helpers/lines.ts';
import { button, open, wide } from '../helpers/screen.ts';

const back = (page: Page) => page.evaluate(() => history.back());
const press = (page: Page, name: string | RegExp) => page.getByRole('button', { name, exact: true }).first().click();
const follow = (page: Page, name: string) => page.getByRole('link', { name }).first().click();
const isAt = (page: Page, path: string) => expect.poll(() => new URL(page.url()).pathname).toBe(path);

test('Back closes a dialog and stays, on the first page too, and passes pages that forward', async ({ newPerson }) => {
  const { page } = await newPerson({ role: 'senior' });
  const question = page.getByRole('alertdialog');
  async function askAndGoBack(): Promise<void> {
    await press(page, /^Logout/);
    await expect(question).toBeVisible();
    await back(page);
    await expect(question).toBeHidden();
    await expect(page).toHaveTitle('Privacy & Security – Tovira');
  }

  await page.goto('about:blank');
  await open(page, '/app/settings/privacy-security/');
  await askAndGoBack();
  await askAndGoBack();
  await back(page);
  await expect(page).toHaveURL('about:blank');

  await open(page, '/app/dashboard/');
  await page
    .locator('header')
    .getByLabel(/settings/i)
    .click();
  await follow(page, 'Privacy & Security');
  await askAndGoBack();
  await back(page);
  await expect(page).toHaveTitle('Settings – Tovira');
  await page.setViewportSize(wide);
  await isAt(page, '/app/dashboard/');
  await expect(page).toHaveTitle('Today – Tovira');
  await back(page);
  await expect(page).toHaveURL('about:blank');
});

test('Back returns to no finished form and to no page for visitors', async ({ page }) => {
  await open(page, '/');
  await follow(page, 'Join or Log In');
  await follow(page, 'Create New Account');
  await follow(page, 'Register with Email');
  await expect(page).toHaveTitle('Register with Email – Tovira');
  await page.getByLabel('Name').fill('Erna');
  await page.getByLabel('Email').fill('erna@example.com');
  // Turning the tablet loses nothing.
  await page.setViewportSize(wide);
  await expect(page.getByText('Welcome to Tovira')).toBeVisible();
  await expect(page.getByLabel('Name')).toHaveValue('Erna');
  await page.getByLabel('Password', { exact: true }).fill('sun flower');
  await press(page, 'Create an Account');
  await page.getByRole('switch', { name: 'I am a Senior' }).click();
  await expect(page.getByRole('button', { name: 'Cancel and try again' })).toBeVisible();
  await press(page, 'Continue');
  await page.getByRole('alertdialog').getByRole('button').click();
  await isAt(page, '/app/dashboard/');

  await follow(page, 'Routine');
  await isAt(page, '/app/senior/routine/');
  await press(page, /^Add/);
  await page
    .getByRole('dialog')
    .getByRole('button', { name: /Daily habit/ })
    .click();
  await page.getByRole('button', { name: 'Time to hydrate!' }).click();
  await press(page, 'Save');
  await expect(page).toHaveTitle('Routine – Tovira');
  await back(page);
  await expect(page).toHaveTitle('Today – Tovira');
  await back(page);
  await expect(page).toHaveURL('about:blank');
});

test('a registration stays busy until the next page has come, and goes on there after a reload', async ({ page }) => {
  await open(page, '/members/register/email/');
  await page.getByLabel('Name').fill('Erna');
  await page.getByLabel('Email').fill('erna@example.com');
  await page.getByLabel('Password', { exact: true }).fill('sun flower');
  await holdBackCode(page, 'Registration Completed!', 2000);
  await press(page, 'Create an Account');
  await page.waitForRequest(/accounts:update/); // The account is there, and named.
  await page.waitForTimeout(1500);
  await expect(button(page, 'Creating Account...')).toBeDisabled({ timeout: 1 });
  await page.waitForURL('**/members/role-selection/');

  await page.goto('/members/register/email/');
  await expect(page).toHaveURL(/role-selection/);
});

test('keys scroll a page, and its changes are not asked about once nobody is signed in', async ({
  newPerson,
  backend,
  allowErrors
}) => {
  allowErrors(/403/); // What was being read while somebody signed out.
  const { page, uid, context } = await newPerson({ role: 'senior' });
  const habit = {
    routineTypeCode: 'daily-habit',
    title: 'Cat',
    habitCategory: 'custom',
    habitCustomName: 'Cat'
  } as const;
  await backend.documents.set(`routines/${uid}`, newRoutine(uid, new Date(), 0, habit));
  await open(page, '/app/senior/routine/');
  await expect(page.getByRole('main')).toBeFocused();
  await press(page, /^Cat/);
  await press(page, 'Edit');
  await expect(page).toHaveTitle('Daily Habit – Tovira');
  await expect(page.getByRole('main')).toBeFocused();
  // Also when the focus has fallen out of the page.
  await expect(async () => {
    await page.getByRole('main').blur();
    await page.keyboard.press('End');
    await expect(page.getByRole('button', { name: 'Cancel' })).toBeInViewport({ timeout: 1000 });
  }).toPass();

  await page.getByLabel('Your own habit').fill('Dog');
  await back(page);
  await expect(page.getByRole('alertdialog', { name: 'Unsaved Changes' })).toBeVisible();
  const otherTab = await context.newPage();
  await open(otherTab, '/app/settings/privacy-security/');
  await press(otherTab, /^Logout/);
  await press(otherTab, "Yes, I'm sure");
  await isAt(page, '/');
  await expect(page).toHaveTitle('Tovira — Never Miss a Dose');
  await expect(page.getByText('You have been signed out.')).toBeVisible();
  await expect(page.getByRole('alertdialog')).toHaveCount(0);
});

test('the recovery form answers Enter, and says in words what is wrong', async ({ page, backend, allowErrors }) => {
  allowErrors(/503|ClientError/);
  await open(page, '/members/login/password-recovery/forgot-password/');
  const email = page.getByLabel('Email');
  await email.fill('erna@example');
  await email.press('Enter');
  await expect(page.getByRole('alert')).toHaveText('Please enter a valid email address');
  await backend.faults([{ path: '/api/tovira/request-password-otp', status: 503 }]);
  await email.fill('erna@example.com');
  await email.press('Enter');
  await expect(page.getByRole('alertdialog')).toContainText('An unexpected error occurred. Please try again.');
});

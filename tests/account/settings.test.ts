// The settings that are saved as they are chosen, and the lock that one of them switches on.
import type { Page } from '@playwright/test';
import { expectAtEase } from '../helpers/ease.ts';
import { expect, linkPeople, test } from '../fixtures.ts';
import { setLine } from '../helpers/lines.ts';
import { pressBack } from '../helpers/native.ts';
import { createAccount, manageSenior } from '../helpers/people.ts';

test('hours that are being chosen stay when the profile changes meanwhile', async ({ newPerson, backend }) => {
  const { page, uid } = await newPerson({ role: 'senior' });
  await page.goto('/app/settings/');
  await page.getByRole('button', { name: /^Quiet Hours/ }).click();
  const from = page.getByRole('button', { name: /FROM/ });
  await from.click();
  await page.getByRole('spinbutton', { name: 'Hour' }).press('ArrowUp');
  await page.getByRole('dialog', { name: 'Quiet Hours From' }).getByRole('button', { name: 'Done' }).click();
  await expect(from).toContainText('22:00');

  await backend.documents.update(`profiles/${uid}`, { nickname: 'Anna Maria' });
  await expect(page.getByText('Hello, Anna Maria')).toBeAttached();
  await expect(from).toContainText('22:00');
  await page.getByRole('dialog', { name: 'Quiet Hours', exact: true }).getByRole('button', { name: 'Done' }).click();
  await expect
    .poll(() => backend.documents.get(`profiles/${uid}`))
    .toMatchObject({ quietHours: { from: '22:00', until: '07:00' } });
});

test('a switch that could not be saved goes back', async ({ newPerson, allowErrors }) => {
  allowErrors(/ClientError|ERR_|RPC_ERROR/);
  const { page, context } = await newPerson({ role: 'senior' });
  await page.goto('/app/settings/privacy-security/');
  const appLock = page.getByRole('switch', { name: 'App Lock' });
  await appLock.click();
  await expect(page.getByText('Settings saved!')).toBeVisible();
  await expect(appLock).toBeChecked();

  await setLine(context, 'off');
  await appLock.click();
  await expect(page.getByText('Failed to save settings.')).toBeVisible();
  await expect(appLock).toBeChecked();
});

test("a caregiver in a senior's profile reads whose alarms, phone and profile it is about", async ({
  newPerson,
  backend
}) => {
  const anna = await newPerson({ role: 'caregiver' });
  const mum = await createAccount(backend, 'senior', { nickname: 'Margaret' });
  const daniel = await createAccount(backend, 'caregiver', { nickname: 'Daniel' });
  const { page } = anna;
  await linkPeople(backend, mum, anna);
  await linkPeople(backend, mum, daniel, { accessLevelCode: 'family-monitor', hasPendingFullAccessRequest: true });
  await manageSenior(page, backend, mum, anna);
  await expect(page.getByText("Daniel is requesting permission to manage Margaret's profile remotely.")).toBeVisible();

  for (const [address, name, text] of [
    ['privacy-security', 'App Lock', "Lock the app on Margaret's own phone."],
    ['notification-settings', 'App Notification', "Let alarms ring in Margaret's own browser."]
  ] as const) {
    await page.goto(`/app/settings/${address}/`);
    await expect(page.getByRole('switch', { name })).toHaveAccessibleDescription(text);
  }
  // Of this browser, which has nothing to do with hers.
  await expect(page.getByText(/^Browser notification/)).toHaveCount(0);
});

async function turnWheel(page: Page, row: RegExp, key: 'ArrowUp' | 'ArrowDown'): Promise<void> {
  await page.getByRole('button', { name: row }).click();
  await page.getByRole('spinbutton').press(key);
  await page.getByRole('dialog').getByRole('button', { name: 'Done' }).click();
  await expect(page.getByRole('dialog')).toHaveCount(0);
}

test('every choice is kept, also two at once on a slow line', async ({ newPerson, backend }) => {
  test.slow();
  const { page, uid } = await newPerson({ role: 'senior' });
  const stored = () => backend.documents.get(`profiles/${uid}`);
  await page.goto('/app/settings/notification-settings/');
  const vibration = page.getByRole('switch', { name: 'Vibration' });
  await expect(vibration).toBeChecked();
  await expectAtEase(page);
  await page.route('**/documents:commit*', (route) => void setTimeout(() => route.continue(), 1000));
  await vibration.click();
  await page.getByRole('switch', { name: 'Show on Lock Screen' }).click();
  await expect(vibration).not.toBeChecked();
  await expect
    .poll(stored)
    .toMatchObject({ notificationSettings: { vibrationEnabled: false, showOnLockScreen: false } });
  await page.unrouteAll({ behavior: 'wait' });

  await page.goto('/app/settings/reminder-preferences/');
  await turnWheel(page, /^Snooze Duration/, 'ArrowUp');
  await turnWheel(page, /^Audio Start Delay \(Primary\)/, 'ArrowUp');
  await expect.poll(stored).toMatchObject({
    reminderPreferences: {
      audioStartDelay: { master: '0s', primary: '-1' },
      generalSettings: { snoozeDuration: '10m', timeoutWindow: '3m' }
    }
  });
  await page.reload();
  await expect(page.getByRole('button', { name: /^Snooze Duration/ })).toContainText('10 Minutes');
  await expectAtEase(page);

  await page.goto('/app/settings/appearance/');
  await page.getByRole('radio', { name: /^Scroll only/ }).click();
  await expect
    .poll(stored)
    .toMatchObject({ appearance: { wheelSelectionStyle: 'scroll-only', displayZoom: 'default' } });
  await backend.documents.update(`profiles/${uid}`, { appearance: { wheelSelectionStyle: 'tap-only' } });
  await expect(page.getByRole('radio', { name: /^Tap only/ })).toBeChecked();
  await expectAtEase(page);
});

test('App Lock asks at the start and after a minute away, where the device can', async ({ newPerson, backend }) => {
  test.slow();
  const { page, uid } = await newPerson({ role: 'senior', device: 'phone' });
  const lock = page.getByRole('alertdialog', { name: 'Tovira is locked' });
  const appLock = page.getByRole('switch', { name: 'App Lock' });
  const answer = (isPassed: boolean) =>
    page.evaluate((isPassed) => window.device.answer('DeviceLock.authenticate', { isPassed }), isPassed);
  const calls = (name: string) =>
    page.evaluate((name) => window.device.calls.filter(({ method }) => method === name).length, name);
  async function stayAway(seconds: number): Promise<void> {
    await page.evaluate(() => window.device.setActive(false));
    await page.clock.fastForward(seconds * 1000);
    await page.evaluate(() => window.device.setActive(true));
  }

  await page.addInitScript(() => {
    for (const mark of ['pushPermissionRequested', 'overlayDialogShown']) localStorage.setItem(mark, 'true');
  });
  await page.goto('/app/settings/privacy-security/');
  await answer(false);
  await appLock.click();
  await expect(page.getByText('Settings saved!')).toBeVisible();
  await stayAway(20);
  await expect(lock).toHaveCount(0);

  // Switched on from afar while the app is closed.
  await appLock.click();
  await expect.poll(() => page.evaluate(() => localStorage['stores.profile'])).toContain('"appLockEnabled":false');
  await page.goto('/favicon.svg');
  await backend.documents.update(`profiles/${uid}`, { privacySecurity: { appLockEnabled: true } });
  await page.goto('/app/settings/privacy-security/');
  await expect.poll(() => calls('authenticate')).toBe(1);
  await page.keyboard.press('Escape');
  await page.keyboard.press('Escape');
  await pressBack(page);
  await expect.poll(() => calls('sendToBackground')).toBe(1);
  await expect(lock).toBeVisible();
  await answer(true);
  await lock.getByRole('button', { name: 'Unlock' }).click();
  await expect(lock).toHaveCount(0);

  await answer(false);
  await page.evaluate(() => window.device.answer('DeviceLock.isSecure', { isSecure: false }));
  await stayAway(61);
  await expect(lock).toHaveCount(0);
  await page.evaluate(() => window.device.reject('DeviceLock.isSecure', 'No such plugin', 'UNIMPLEMENTED'));
  await stayAway(61);
  await expect(lock).toHaveCount(0);

  await page.evaluate(() => window.device.answer('DeviceLock.isSecure'));
  await stayAway(61);
  await lock.getByRole('button', { name: 'Logout' }).click();
  await lock.getByRole('button', { name: "Yes, I'm sure" }).click();
  await expect(page).toHaveURL(/\/members\/$/);
  await expect(lock).toHaveCount(0);
});

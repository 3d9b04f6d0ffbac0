import type { Page } from '@playwright/test';
import { expectAtEase } from '../helpers/ease.ts';
import { expect, test } from '../fixtures.ts';
import { callsOf, pressBack } from '../helpers/native.ts';
import { button, expectStarted } from '../helpers/screen.ts';
import { control, openTv, press } from '../helpers/tv.ts';

const versionAddress = '**/api/multi/get-sideloaded-app-version*';
const offer = (page: Page) => page.getByRole('alertdialog', { name: 'New Version' });

// A leap of the clock ends the time of a read that the start has under way.
test.beforeEach(({ allowErrors }) => allowErrors(/That didn't get through/));

/** For the dialogs that no screen opens. */
async function open(page: Page): Promise<Page> {
  await page.goto('/dev/support/');
  await expect(page.getByLabel('Start')).toHaveText('Ready');
  return page;
}

async function startApp(page: Page): Promise<void> {
  await page.goto('/app/settings/about-us/');
  await expectStarted(page);
  await page.clock.fastForward(5000); // Until the automatic check.
}

async function chooseInMenu(page: Page, entry: string): Promise<void> {
  await expect(button(page, entry)).toHaveCount(0);
  await control(page, 'header-popover-trigger').click();
  await button(page, entry).click();
}

test('an update is offered, shows its progress, and the installer gets the downloaded file', async ({ newPerson }) => {
  const { page } = await newPerson({ role: 'caregiver', device: 'phone' });
  await page.addInitScript(() => {
    for (const mark of ['pushPermissionRequested', 'overlayDialogShown']) localStorage.setItem(mark, 'true');
    window.device.answer('App.getInfo', { version: '26.01.01', build: '2601011' });
    window.device.answer('AppManager.openManageUnknownAppSourcesSettings', null); // They lie over the app for a while.
  });
  await startApp(page);
  await expect(offer(page)).toContainText('Current Version: 26.01.01 (2601011)');
  await expectAtEase(page);
  await button(page, 'Yes, update now').click();
  await expect(offer(page)).toBeHidden(); // To the settings first, which counts as no refusal.
  expect(await callsOf(page, 'openManageUnknownAppSourcesSettings')).toHaveLength(1);

  await page.evaluate(() => window.device.permit({ unknownAppSources: 'granted' }));
  await expect(offer(page)).toBeVisible();
  await page.evaluate(() => window.device.holdDownloads(true));
  await button(page, 'Yes, update now').click();
  await expect(button(page, 'Downloading... (50%)')).toBeVisible();
  await pressBack(page);
  await page.clock.runFor(100); // So long the key waits for what closes by itself.
  await expect(button(page, 'Close')).toBeDisabled();
  await page.evaluate(() => window.device.holdDownloads(false));
  await expect(offer(page)).toBeHidden();
  const [download] = await callsOf(page, 'downloadFile');
  expect(download?.url).toBe(new URL('/downloads/tovira.apk', page.url()).href);
  expect(await callsOf(page, 'installAppFile')).toEqual([
    { uri: `/storage/emulated/0/Download/${download?.fileName}`, backupAppFile: false }
  ]);

  await button(page, 'Check for Updates').click();
  await button(page, 'No, remind me later').click();
  const checked = page.waitForResponse(versionAddress);
  await startApp(page);
  await checked;
  await page.clock.runFor(2000);
  await expect(offer(page)).toBeHidden();
});

test('on the desk TV an offer waits for the open dialog, and keys alone answer both', async ({ page }) => {
  const answer = Promise.withResolvers<void>();
  await page.route(versionAddress, async (route) => {
    await answer.promise;
    await route.fulfill({ json: { data: { version: '27.01.01', buildNumber: 2701011, downloadUrlPrefix: '/app' } } });
  });
  const checked = page.waitForResponse(versionAddress);
  await openTv(page, '/tv/options/general/?__device=tv');
  await chooseInMenu(page, 'Device Info');
  await expect(control(page, 'dialog-device-info-close')).toBeFocused();
  answer.resolve();
  await page.clock.fastForward(5000);
  await (await checked).finished();
  await page.clock.runFor(2000);
  await expect(control(page, 'dialog-device-info-close')).toBeFocused();
  await expect(offer(page)).toBeHidden();

  await page.keyboard.press('Backspace');
  await expect(button(page, 'Yes, update now')).toBeFocused();
  await expect(offer(page)).toHaveCSS('pointer-events', 'auto'); // From now on it takes answers.
  await page.keyboard.press('ArrowUp');
  await page.keyboard.press('Enter');
  await expect(offer(page)).toBeHidden();
  expect(await page.evaluate(() => localStorage.getItem('native_app_update_dismissed_timestamp'))).toBeTruthy();
});

test('an offer waits for the lock, and for whoever is typing', async ({ newPerson }) => {
  const profile = { privacySecurity: { appLockEnabled: true } };
  const { page } = await newPerson({ role: 'senior', device: 'phone', profile });
  await page.addInitScript(() => {
    for (const mark of ['pushPermissionRequested', 'overlayDialogShown']) localStorage.setItem(mark, 'true');
    window.device.answer('App.getInfo', { version: '26.01.01', build: '2601011' });
    window.device.answer('DeviceLock.authenticate', { isPassed: false });
  });
  // At a first start the lock comes with the profile, which the check could overtake.
  const locked = Promise.withResolvers<void>();
  await page.route(versionAddress, (route) => locked.promise.then(() => route.continue()));
  const checked = page.waitForResponse(versionAddress);
  await page.goto('/app/settings/profile/edit/');
  await expect(button(page, 'Unlock')).toBeVisible();
  locked.resolve();
  await (await checked).finished();
  await page.clock.runFor(2000);
  await expect(page.locator('[role="alertdialog"]:not(dialog)')).toHaveCount(0); // None but the lock.

  const field = page.locator('main input[type="text"]').first();
  await field.evaluate((input) => {
    // In one go, or the offer would rightly use the moment between.
    const observer = new MutationObserver(() => document.querySelector('dialog') || input.focus());
    observer.observe(document.body, { childList: true, subtree: true });
    input.addEventListener('focus', () => observer.disconnect());
    window.device.answer('DeviceLock.authenticate', { isPassed: true });
  });
  await button(page, 'Unlock').click();
  await expect(field).toBeFocused();
  await page.clock.runFor(2000);
  await expect(field).toBeFocused();
  await field.blur();
  await expect(offer(page)).toBeVisible();
});

test('nothing is installed that did not arrive safely, and a refusal is explained', async ({ device, allowErrors }) => {
  allowErrors(/ClientError/);
  const page = await openTv(await device('tv'), '/tv/options/general/');
  await page.evaluate(() => window.device.permit({ unknownAppSources: 'granted' }));
  async function expectFailure(words: string): Promise<void> {
    await chooseInMenu(page, 'Install Last APK');
    await expect(page.getByRole('alertdialog')).toContainText(words);
    await button(page, 'OK').click();
    await expect(page.getByRole('alertdialog')).toHaveCount(0);
  }

  await page.evaluate(() => window.device.answer('Essentials.downloadFile', { path: '' }));
  await expectFailure('could not be found');
  expect(await callsOf(page, 'installAppFile')).toEqual([]);

  await page.evaluate(() => {
    window.device.answer('Essentials.downloadFile');
    window.device.answer('AppManager.installAppFile', { isInstalled: false, message: 'Failed to allocate 9 MB' });
  });
  await expectFailure('not enough space');

  const data = { version: '1', buildNumber: 1, downloadUrlPrefix: 'http://example.com/app' };
  await page.route(versionAddress, (route) => route.fulfill({ json: { data } }));
  await chooseInMenu(page, 'Check for update');
  await expect.poll(() => callsOf(page, 'show')).toContainEqual({ text: 'You are already using the latest version.' });
  await expectFailure('could not verify');
  expect(await callsOf(page, 'downloadFile')).toHaveLength(2);
});

test('a check in the settings that fails never says "latest version"', async ({ newPerson, allowErrors }) => {
  allowErrors(/ClientError/);
  const { page } = await newPerson({ role: 'senior', device: 'phone' });
  const toasts = async () => (await callsOf(page, 'show')).flatMap((options) => options?.text ?? []);
  const row = page.getByRole('button', { name: 'Check for Updates' });
  await page.goto('/app/settings/');
  await row.click();
  await expect.poll(toasts).toEqual(['You are already using the latest version.']);

  for (const [index, json] of [{}, { data: { buildNumber: 'soon' } }].entries()) {
    await page.route(versionAddress, (route) => route.fulfill({ json }));
    await row.click();
    await expect.poll(toasts).toHaveLength(index + 2);
    await page.clock.runFor(2000);
    expect((await toasts()).slice(index + 1)).toEqual([expect.stringContaining('Could not fetch')]);
  }
});

test('support reads about the device, and pages, filters and tidies its log', async ({ device }) => {
  const page = await open(await device('phone'));
  await button(page, 'Add six entries to the log').click();
  await button(page, 'Device information').click();
  await expect(page.getByRole('dialog')).toContainText(/Has Google Play Store:\s*True \(Enabled\)/);
  await expectAtEase(page);
  await button(page, 'Event LOG View').click();

  const log = page.getByRole('dialog', { name: 'Event Logs' });
  await expect(log.getByRole('listitem').first()).toContainText('Entry <b>6</b>');
  await expectAtEase(page);
  await button(page, 'Page 2').click();
  await expect(log).toContainText('Showing 6-6 of 6');
  await button(page, 'View').click();
  await expect(page.getByRole('dialog', { name: /^INFO: / })).toContainText('"index": 0');
  await pressBack(page);
  await button(page, 'Delete').click();
  await expect(button(page, 'Delete')).toHaveCount(5);
  await expect(button(page, 'Delete').last()).toBeFocused();

  await button(page, 'Type All').click();
  await page.getByRole('option', { name: 'Error' }).click();
  await expect(button(page, 'View')).toHaveCount(2);
  await page.getByRole('switch', { name: 'Native' }).click();
  await expect(log).toContainText('No logs found.');
});

test('a TV asks for a rating, recommends a file manager, and insists on the right time', async ({ device }) => {
  const page = await open(await device('tv'));
  await expect(page.locator('.tv-focus-ring')).toBeVisible();
  for (const method of ['requestReview', 'openAppOnGooglePlay']) {
    await button(page, 'Review').click();
    await expect(button(page, 'Yes, I want to help')).toBeFocused();
    await press(page, 'ArrowUp');
    await expect(page.getByRole('switch')).toBeFocused();
    await button(page, 'Yes, I want to help').click();
    await expect.poll(() => callsOf(page, method)).toHaveLength(1);
  }

  await button(page, 'No file manager').click();
  await page.getByRole('button', { name: /File Drawer/ }).click();
  await expect(page.getByRole('link', { name: 'Site' })).toHaveAttribute('href', 'https://example.com/drawer');
  await button(page, 'Exit').click();

  await button(page, 'Wrong time').click();
  await button(page, 'Open Date & Time Settings').click();
  await page.keyboard.press('Escape');
  await button(page, 'Exit App').click();
  expect(await callsOf(page, 'openDateTimeSettings')).toHaveLength(1);
  expect(await callsOf(page, 'exitApp')).toHaveLength(1);
});

test('a TV without a browser recommends those that run on it', async ({ device }) => {
  const page = await device('tv');
  await page.addInitScript(() =>
    window.device.answer('Essentials.getDeviceInfo', {
      deviceInfo: { deviceType: 'TV', sdkVersion: 34, cpuArch: 'arm64_v8a', hasBrowser: false }
    })
  );
  await openTv(page, '/tv/options/about/?isAutoFocusDisabled=true');
  await control(page, 'button-legal-0').click();
  const apps = page.getByRole('alertdialog', { name: 'No Browser Found' }).getByRole('button', { name: /Browser/ });
  await expect(apps).toHaveText([/Plain Browser/, /Sofa Browser/]);
  await apps.last().click();
  await button(page, 'Exit').click({ trial: true });
  await expect(page.getByRole('link', { name: 'Site' })).toHaveCount(0); // Nothing could open it.
});

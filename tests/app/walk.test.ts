// Every page outside the TV, on the demo family's month: on a phone with large letters, and wide in the dark.
import { globSync } from 'node:fs';
import type { Page } from '@playwright/test';
import { removeCamera } from '../helpers/camera.ts';
import { expectAccessible, expectToFit, setTextSize } from '../helpers/ease.ts';
import { expect, test } from '../fixtures.ts';
import { findDemoAccount, manageSenior } from '../helpers/people.ts';

/** An address, and words that are there once the page has its data. `:name` stands for a value of the test. */
type Stop = [address: string, words: string | RegExp, options?: { isPhoneOnly?: boolean; leadsTo?: string }];

const visitorStops: Stop[] = [
  ['/', 'Your parents'],
  ['/download-app/', 'Web App'],
  ['/contact/', 'Contact'],
  ['/features/', 'Features'],
  ['/team/', 'Team'],
  ['/members/', 'Care from anywhere'],
  ['/members/login/', 'Login with Phone'],
  ['/members/login/email/', 'Forgot password?'],
  ['/members/login/phone/', 'Get PIN'],
  ['/members/login/password-recovery/forgot-password/', 'recover your account'],
  ['/members/login/password-recovery/new-password/', 'Create New Password'],
  ['/members/register/', 'Register with Phone'],
  ['/members/register/email/', 'Create an Account'],
  ['/members/register/phone/', 'Get PIN']
];

const newcomerStops: Stop[] = [['/members/role-selection/', 'I am a Senior']];

const seniorStops: Stop[] = [
  ['/app/dashboard/', /Upcoming Reminder|Taken/],
  ['/app/senior/routine/', 'Atorvastatin'],
  ['/app/senior/routine/add/:routineKind/', 'No medications added yet'],
  ['/app/senior/routine/edit/:routineKind/edit/?routineId=:routine', '1 Tablet, 20 mg'],
  ['/app/senior/routine/edit/:routineKind/history/?routineId=:routine', 'Executed'],
  ['/app/senior/vitals/', 'mmHg'],
  ['/app/senior/vitals/:vitalKind/', 'Avg SYS'],
  ['/app/senior/vitals/:vitalKind/more-stats/', '158'],
  ['/app/senior/care/', 'Josef'],
  ['/app/senior/care/add-new-caregiver/', 'Family Monitor', { leadsTo: 'select-permission/' }],
  ['/app/senior/care/add-new-caregiver/connect/', /\d{4}-\d{4}/],
  ['/app/senior/care/edit-caregiver/?linkId=:link', 'Daughter'],
  ['/app/senior/care/edit-my-profile-link/?linkId=:link', 'Active Connection'],
  ['/app/settings/', 'Hello, Margaret', { isPhoneOnly: true }],
  ['/app/settings/profile/edit/', '14/03/1946'],
  ['/app/settings/notification-settings/', 'Vibration'],
  ['/app/settings/reminder-preferences/', '20 Minutes'],
  ['/app/settings/appearance/', 'Display Zoom'],
  ['/app/settings/privacy-security/', 'App Lock'],
  ['/app/settings/privacy-security/change-password/', 'Old Password'],
  ['/app/settings/about-us/', 'Rate Us'],
  ['/app/settings/connected-devices/', 'Bedroom TV', { leadsTo: 'list/' }],
  ['/app/settings/connected-devices/edit-device/?deviceId=:tv', 'Silent Monitor'],
  ['/app/settings/connected-devices/add-new-device/', 'Link TV']
];

const caregiverStops: Stop[] = [
  ['/app/dashboard/', 'Josef'],
  ['/app/caregiver/activity/', /By (Margaret|Josef)/],
  ['/app/caregiver/notes/', /In good spirits|His left knee/],
  ['/app/caregiver/reports/', 'Avg SYS'],
  ['/app/caregiver/edit-link/?linkId=:link', 'Active Connection'],
  ['/app/caregiver/edit-my-profile-link/?linkId=:link', 'Daughter'],
  ['/app/settings/connected-devices/', 'Josef', { leadsTo: '/app/dashboard/' }],
  ['/app/caregiver/add-new-senior/', 'Scan QR Code'],
  ['/app/caregiver/add-new-senior/additional-info/?seniorCode=:code', 'Clara']
];

/** One page of each kind of header, and those that differ for a manager. */
const managerStops = seniorStops.filter(([address]) =>
  /dashboard|edit\/\?|vitalKind\/$|edit-caregiver|profile\/e/.test(address)
);

const looks = [
  { width: 390, height: 844, percent: 200, theme: 'light' },
  { width: 1280, height: 800, percent: 100, theme: 'dark' }
];

/** Keys and placeholders of texts, and values that went missing on their way into one. */
const rawText = /[A-Z_]{3,}\.[A-Z_]{3,}|\[[A-Z_]{3,}\]|undefined|NaN|\[object|Invalid Date/;

const pathOf = (address: string, leadsTo = '') => new URL(leadsTo, `http://localhost${address}`).pathname;

/** As a link does: loading the app anew for every page would take minutes. */
const follow = (page: Page, href: string) =>
  page.evaluate((href) => {
    const link = document.body.appendChild(Object.assign(document.createElement('a'), { href }));
    link.click();
    link.remove();
  }, href);

async function walk(page: Page, stops: Stop[], values: Record<string, unknown> = {}): Promise<void> {
  await page.emulateMedia({ reducedMotion: 'reduce' });
  for (const { percent, theme, ...size } of looks) {
    await page.goto('/favicon.svg');
    await page.evaluate((theme) => localStorage.setItem('config.theme', theme), theme);
    await page.setViewportSize(size);
    await setTextSize(page, percent);

    for (const [index, [pattern, words, { isPhoneOnly, leadsTo } = {}]] of stops.entries()) {
      if (isPhoneOnly && size.width > 1024) continue;
      const address = pattern.replace(/:(\w+)/g, (_, name: string) => String(values[name]));
      const path = pathOf(address, leadsTo);
      await test.step(`${address} on ${size.width} px`, async () => {
        await (index ? follow(page, address) : page.goto(address));
        await expect(page).toHaveURL((url) => url.pathname === path);
        await expect(page.locator('#loader-backdrop')).toHaveCount(0);
        await expect(page.getByText(words).filter({ visible: true }).first()).toBeVisible();
        await expect(page.locator('h1')).toHaveCount(1);
        await expect(page.locator(`nav[aria-label="Main"] a[href="${path}"]:not([aria-current])`)).toHaveCount(0);
        await expect(page.locator('body')).not.toContainText(rawText, { useInnerText: true });
        await expectToFit(page);
        await expectAccessible(page, (await page.getByRole('dialog').count()) ? '[role="dialog"]' : undefined);
      });
    }
  }
}

test.describe.configure({ timeout: 300_000 });

test('the walk knows every page', () => {
  const folders = globSync('**/+page.svelte', { cwd: 'src/routes/(dynamic)' }).map((file) =>
    `/${file}`.replace(/\(\w+\)\/|\+page\.svelte/g, '').replace(/\[\w+=(\w+)\]/, ':$1')
  );
  const walked = [...visitorStops, ...newcomerStops, ...seniorStops, ...caregiverStops].flatMap(
    ([address, , options]) => [pathOf(address), pathOf(address, options?.leadsTo)]
  );
  expect(new Set(walked)).toEqual(new Set(folders));
});

test('a visitor, and a member without a role', async ({ page, newPerson }) => {
  await walk(page, visitorStops);
  await walk((await newPerson()).page, newcomerStops);
});

for (const who of ['a senior', 'a caregiver', 'a caregiver who manages a senior']) {
  test(who, async ({ demoPerson, backend }) => {
    const { page } = await demoPerson(who === 'a senior' ? 'margaret' : 'anna');
    const margaret = await findDemoAccount(backend, 'margaret');
    const anna = await findDemoAccount(backend, 'anna');
    const clara = `profiles/${(await findDemoAccount(backend, 'clara')).uid}`;
    await backend.documents.update(clara, { isSenior: true });
    const values = {
      routineKind: 'medication',
      vitalKind: 'blood-pressure-pulse',
      routine: (await backend.documents.list('routines')).find(({ title }) => title === 'Atorvastatin')!.id,
      tv: (await backend.documents.list('devices')).find(({ deviceType }) => deviceType === 'tv')!.id,
      link: `${margaret.uid}_${anna.uid}`,
      code: (await backend.documents.get(clara))!.seniorLinkCode
    };

    if (who === 'a senior') {
      await removeCamera(page);
      await walk(page, seniorStops, values);
    } else if (who === 'a caregiver') {
      await walk(page, caregiverStops, values);
    } else {
      await manageSenior(page, backend, margaret, anna);
      await expect(page.getByText('Margaret', { exact: true })).toBeVisible();
      await walk(page, managerStops, values);

      // The highest header of all: going back by keyboard brings each field out from under it.
      await page.getByRole('button', { name: 'Change', exact: true }).focus();
      await page.locator('main').evaluate((main) => main.parentElement!.scrollTo(0, 300));
      await page.keyboard.press('Shift+Tab');
      const header = (await page.locator('header').first().boundingBox())!;
      expect((await page.locator(':focus').boundingBox())!.y).toBeGreaterThan(header.y + header.height);
    }
  });
}

// The public pages, as a visitor meets them.
import type { Page } from '@playwright/test';
import { expectAccessible, expectAtEase } from '../helpers/ease.ts';
import { expect, test } from '../fixtures.ts';
import { button, expectStarted, heading, link, loader, wide } from '../helpers/screen.ts';

const headline = 'Your pills, on your TV. Your parents, always okay.';
const isPlaying = (page: Page) => page.locator('video').evaluate((film: HTMLVideoElement) => film.currentTime > 0);

/** A page whose script has arrived, and what shows its messages too. */
async function open(page: Page, address: string) {
  await page.goto(address);
  await expect(button(page, 'Language: English (US)')).toBeEnabled();
  await expect(page.getByRole('region', { name: /Notifications/ })).toBeAttached();
}

async function expectAtTop(page: Page, selector: string) {
  await expect.poll(async () => Math.abs((await page.locator(selector).boundingBox())!.y)).toBeLessThan(1);
}

const scripts = '**/_app/**/*.js';
/** A script that can't be fetched fails without a stack. */
const withoutScripts = /ERR_FAILED|^$/;

test('a visitor reads both pages before any script or style sheet has arrived', async ({ page, allowErrors }) => {
  allowErrors(withoutScripts);
  await page.route('**/_app/**/*.{js,css}', (route) => route.abort());
  await page.goto('/download-app/');
  await expect(link(page, /Web App/)).toHaveAttribute('href', /^\/members\/\?utm_source=qr_tv&/);
  await page.goto('/');
  await expectStarted(page);
  await expect(heading(page)).toHaveText(headline);
  await expect(heading(page)).toHaveCSS('font-size', '34px');
  await expect(page.getByRole('listitem').filter({ hasText: 'SOS on the Remote' })).toHaveCSS('opacity', '1');
});

for (const [who, firstPage] of [
  ['member', '/app/dashboard/'],
  ['device', '/members/']
]) {
  test(`a ${who} sees nothing of the landing page at the start`, async ({ newPerson, device, allowErrors }) => {
    allowErrors(withoutScripts);
    const page = who === 'device' ? await device('phone') : (await newPerson({ role: 'senior' })).page;
    // A tab's second load has a loader that other pages shine through.
    await page.addInitScript(() => sessionStorage.setItem('tovira-loader-seen', 'true'));
    await page.route(scripts, (route) => route.abort());
    await page.goto('/');
    await expect(loader(page)).toHaveCSS('background-color', 'rgb(255, 255, 255)');
    await page.unroute(scripts);
    await page.reload();
    await expect(page).toHaveURL(firstPage!);
  });
}

test('the landing page leads through its sections, answers questions, and follows theme and language', async ({
  page
}) => {
  const hosts = new Set<string>();
  page.on('request', (request) => hosts.add(new URL(request.url()).hostname));
  await page.setViewportSize(wide);
  await open(page, '/');
  await expect(page).toHaveTitle('Tovira — Never Miss a Dose');
  await expect.poll(() => isPlaying(page)).toBe(true);

  const bar = page.locator('header');
  const scrollTo = (top: number) => page.locator('main').evaluate((main, y) => main.parentElement!.scrollTo(0, y), top);
  await scrollTo(61);
  await expect(bar).not.toHaveCSS('box-shadow', 'none');
  await scrollTo(60);
  await expect(bar).toHaveCSS('box-shadow', 'none');

  const feature = page.getByRole('listitem').filter({ hasText: 'TV Pill Reminders' });
  await expect(feature).toHaveCSS('opacity', '0');
  await button(page, 'Features').press('Enter');
  await expectAtTop(page, '#feat-s');
  await expect(feature).toHaveCSS('opacity', '1');

  await button(page, 'FAQ').press('Enter');
  await expectAtTop(page, '#faq-s');
  await expect(feature).toHaveCSS('opacity', '1');
  const answers = page.locator('[id^=answer-]:visible');
  for (const [keys, shown] of [
    [['Tab', 'Enter'], [/^A care companion/]],
    [['Tab', 'Enter'], [/^Yes\. Choose/]],
    [['Enter'], []]
  ] as [string[], RegExp[]][]) {
    for (const key of keys) await page.keyboard.press(key);
    await expect(answers).toHaveText(shown);
  }

  await button(page, /Google Play/)
    .last()
    .press('Enter');
  await expect(page.getByText('Google Play is not available yet. Coming soon!')).toBeVisible();
  await link(page, 'Privacy').press('Enter');
  await expectAtTop(page, '#hero');

  await button(page, 'Switch to dark theme').click();
  await expect(heading(page)).toHaveCSS('color', 'rgb(239, 233, 251)');
  await button(page, 'Language: English (US)').click();
  await page.getByRole('option', { name: /Fran|French/ }).click();
  await expect(heading(page)).toContainText('[FR] Your pills');
  await expect(link(page, '[FR] Join or Log In')).toBeVisible();
  expect([...hosts].filter((host) => host && !host.endsWith('localhost'))).toEqual([]);
});

test('the download page carries a campaign on, stays light, and its links lead somewhere', async ({ page }) => {
  await page.setViewportSize(wide);
  await page.addInitScript(() => localStorage.setItem('config.theme', 'dark'));
  await open(page, '/download-app/?utm_source=a%26b%23c&utm_medium=');
  await expect(page).toHaveTitle('Get Tovira — Download the App');
  await expect(heading(page)).toHaveCSS('color', 'rgb(51, 38, 90)');
  await expect(page.locator('html')).toHaveAttribute('data-theme', 'dark');
  await expect(link(page, /Web App/)).toHaveAttribute(
    'href',
    '/members/?utm_source=a%26b%23c&utm_medium=qr&utm_campaign=tovira_app'
  );
  await expect(button(page, /Coming soon/)).toHaveCount(5);
  await expectAtEase(page);
  await button(page, /AppGallery/).press('Enter');
  await expect(page.getByText('AppGallery is not available yet. Coming soon!')).toBeVisible();

  await link(page, 'FAQ').click();
  await expectAtTop(page, '#faq-s');
  await expect(page).toHaveTitle('Tovira — Never Miss a Dose');
  await link(page, 'Join or Log In').click();
  await expect(page).toHaveURL(/\/members\/$/);
  await expect(page).not.toHaveTitle(/Never Miss/);
  await link(page, 'How It Works').click();
  await expectAtTop(page, '#how-s');

  await open(page, '/download-app/');
  await link(page, 'Contact').press('Enter');
  await expect(heading(page)).toHaveText('Contact');
  await page.goBack();
  await link(page, 'About').click();
  await expect(heading(page)).toHaveText(headline);
});

test('the landing page keeps still for who asks, and holds with large letters in both themes', async ({ page }) => {
  await page.emulateMedia({ reducedMotion: 'reduce' });
  await open(page, '/#feat-s');
  await expectAtTop(page, '#feat-s');
  await button(page, 'What is Tovira?').click();
  await expectAtEase(page);
  await page.setViewportSize(wide);
  await page.evaluate(() => localStorage.setItem('config.theme', 'dark'));
  await open(page, '/');
  await expectAccessible(page);
  expect(await isPlaying(page)).toBe(false);
});

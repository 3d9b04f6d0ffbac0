import type { Page } from '@playwright/test';
import { expect, test } from '../fixtures.ts';
import { setLine } from '../helpers/lines.ts';
import { pressBack } from '../helpers/native.ts';
import { control, openTv, press } from '../helpers/tv.ts';

const stored = (page: Page, key: string) =>
  page.evaluate((key) => JSON.parse(localStorage.getItem(`stores.${key}`) ?? 'null'), key);
const toasts = (page: Page) =>
  page.evaluate(() =>
    window.device.calls.filter(({ plugin }) => plugin === 'Toast').map(({ options }) => options.text)
  );

/** A TV that has been set up, with these settings unless it has changed them since. */
async function openOptions(page: Page, path: string, settings: Record<string, unknown> = {}): Promise<Page> {
  await page.addInitScript((settings) => {
    for (const [key, value] of Object.entries(settings)) localStorage[`stores.${key}`] ??= JSON.stringify(value);
  }, settings);
  return openTv(page, path ? `/tv/options/${path}/?isAutoFocusDisabled=true` : '/tv/options/');
}

/** Moves the wheel of a picker by some rows, and takes that one. */
async function turn(page: Page, focusId: string, rows: number): Promise<void> {
  await control(page, focusId).focus();
  await press(page, 'Enter');
  await expect(control(page, 'tv-combo-ok-button')).toBeFocused();
  await press(page, ...Array(Math.abs(rows)).fill(rows < 0 ? 'ArrowUp' : 'ArrowDown'), 'Enter');
  await expect(control(page, focusId)).toBeFocused();
}

/** A connection that is being made when the clock leaps takes that for a dead network. */
const timeLeap = /Could not reach Cloud Firestore backend/;
const ambientFlow = { 'dynamicWallpaper.isDynamicWallpaper': true };
const background = 'visual-customization/background';

test('the remote walks through the options, and what it sets outlives a restart', async ({ device }) => {
  test.slow();
  const page = await openOptions(await device('tv'), '');
  await expect(control(page, 'option-item-0')).toBeFocused();
  await press(page, 'ArrowRight', 'Enter');
  await expect(control(page, 'option-auto-start-switch')).toBeChecked();
  await turn(page, 'option-24-hour-time-format', 1);
  await press(page, 'ArrowLeft', 'ArrowDown');
  await expect(page.getByRole('heading', { name: 'Visual Customization' })).toBeVisible();
  await press(page, 'ArrowRight', 'ArrowDown', 'Enter');
  await expect(control(page, 'dialog-color-apply')).toBeFocused();
  await press(page, 'ArrowUp', 'Enter', 'ArrowDown', 'Enter');
  await expect.poll(() => toasts(page)).toContain('Button color set to #45A561');
  await expect(control(page, 'option-button-color-add')).toBeFocused();

  await press(page, 'ArrowDown', 'Enter');
  await expect(control(page, 'tab-nav-wallpaper-static')).toBeFocused();
  await press(page, 'ArrowDown', 'ArrowDown', 'ArrowDown', 'Enter');
  await expect.poll(() => toasts(page)).toContain('Custom wallpaper set successfully.');
  const chosen = page.locator('[data-focus-id^="option-wallpaper-preset"][aria-pressed="true"]');
  await expect(chosen).toBeFocused();
  const name = await chosen.getAttribute('aria-label');
  await pressBack(page);
  await expect(page).toHaveURL(/visual-customization\/$/);

  await page.goto(`/tv/options/${background}/?isAutoFocusDisabled=true`);
  await expect(chosen).toHaveAttribute('aria-label', name!);
  expect(await stored(page, 'general.timeFormat')).toBe('12H');
  expect(await stored(page, 'customization.buttonColor')).toBe('#45A561');
});

test('every source gives a picture, and a failing or overtaken one changes nothing', async ({
  device,
  backend,
  allowErrors
}) => {
  test.slow();
  allowErrors(/429|rate limit|Failed to fetch NASA/);
  const page = await openOptions(await device('tv'), background, ambientFlow);
  const link = () => stored(page, 'dynamicWallpaper.dynamicImageLink');
  const update = control(page, 'option-autorefresh-update');
  await expect.poll(link).toMatch(/bing.*_1920x1080\.jpg$/);
  await turn(page, 'option-background-source', 1);
  await expect.poll(link).toContain('/nasa/');

  const before = await link();
  for (const [fault, message] of [
    [{ status: 429 }, 'NASA API rate limit reached.'],
    [{ body: {} }, 'Failed to fetch NASA APOD']
  ] as const) {
    await backend.request('POST', '/__local/faults', [{ path: '/outside/nasa', ...fault }]);
    await update.click();
    await expect.poll(() => toasts(page)).toContain(message);
    expect(await link()).toBe(before);
  }
  await backend.request('POST', '/__local/faults', [{ path: '/outside/nasa', never: true }]);
  await update.click();
  await expect(update).toHaveText('Updating...');

  for (const found of ['/reddit/EarthPorn', '/museum/', '/aerial/', '/reddit/sunny', '/earth/']) {
    await turn(page, 'option-background-source', 1);
    await expect.poll(link).toContain(found);
  }
  await expect(update).toHaveText('Update Now');

  await turn(page, 'option-background-source', 1);
  const address = `${new URL(page.url()).origin}/outside/files/a(1).jpg`;
  allowErrors(/Failed to load resource/); // Every beginning of the address is tried as a picture.
  await control(page, 'option-image-link-input').clear();
  await page.keyboard.type(address);
  await expect(page.locator('figure img')).toHaveAttribute('src', address);
  expect(await link()).toBe(address);
});

test('no broken service leaves a black screen, and the picture comes when the network does', async ({
  device,
  backend,
  allowErrors
}) => {
  allowErrors(/503|Failed to load image/, timeLeap);
  await backend.request('POST', '/__local/faults', [{ path: '/outside', status: 503 }]);
  const page = await openOptions(await device('tv'), 'visual-customization/screensaver', {
    ...ambientFlow,
    'dynamicWallpaper.dynamicBackgroundSource': 'custom',
    'dynamicWallpaper.dynamicImageLink': ' /outside/files/pasted.jpg\n',
    'screensaver.isScreenProtectionEnabled': true,
    'screensaver.screenProtectionTimer': 2,
    'screensaver.enableScreensaverActiveWidgets': false,
    'screensaver.protectionStyle': 'solid-colors'
  });
  const wallpaper = (ending: string) => page.locator(`[data-wallpaper] [style*='${ending}")']`);
  await expect(wallpaper('wallpaper_primary_fhd.webp')).toBeAttached();

  await expect(control(page, 'option-system-screensaver-combo')).toBeFocused();
  await turn(page, 'option-protection-style', -1);
  await page.clock.fastForward('02:05');
  await expect(page.getByRole('region', { name: 'Screensaver' }).locator('img')).toHaveAttribute('src', /primary/);

  await backend.request('POST', '/__local/faults', []);
  await setLine(page.context(), 'off');
  await expect.poll(() => page.evaluate(() => navigator.onLine)).toBe(false);
  await setLine(page.context(), 'good');
  await expect(wallpaper('/pasted.jpg')).toBeAttached();
});

test('six own pictures, a large one among them, outlive a restart', async ({ device, allowErrors }) => {
  test.slow();
  allowErrors(/too large/);
  const settings = { ...ambientFlow, 'dynamicWallpaper.dynamicBackgroundSource': 'local-images' };
  const page = await openOptions(await device('tv'), background, settings);
  const tiles = page.getByRole('button', { name: /^Picture \d/ });
  async function add(hue: number, bytes: number): Promise<void> {
    await page.evaluate(
      ([hue, bytes]) => {
        const drawing = `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 16 9"><path d="M0 0h16v9H0z" fill="hsl(${hue} 60% 50%)"/></svg>`;
        const value = { data: btoa(drawing + ' '.repeat(bytes!)), mimeType: 'image/svg+xml' };
        // Not by `answer`, which would keep it in the local storage.
        Reflect.get(window.device, 'settings').answers['Essentials.pickFile'] = { value };
      },
      [hue, bytes]
    );
    const count = (await toasts(page)).length;
    await control(page, 'option-dynamic-local-add').click();
    await expect.poll(() => toasts(page), { timeout: 20_000 }).toHaveLength(count + 1);
  }
  await add(0, 16e6);
  expect(await toasts(page)).toEqual(['This picture is too large. Please choose a smaller one.']);
  for (const index of [0, 1, 2, 3, 4, 5]) await add(index * 50, index === 5 ? 8e6 : 0);

  await page.reload();
  await expect(tiles).toHaveCount(6, { timeout: 20_000 });
  await expect(control(page, 'option-dynamic-local-add')).toBeHidden();
  await expect(tiles.last()).toHaveAttribute('aria-pressed', 'true');
  await tiles.last().evaluate((tile: HTMLElement) => [tile.click(), setTimeout(() => tile.click(), 200)]);
  await page.getByRole('button', { name: 'Delete' }).click();
  await expect(tiles).toHaveCount(5);
  await expect(tiles.first()).toHaveAttribute('aria-pressed', 'true');
});

test("the screensaver shows the weather, never another city's, and its waking key does nothing else", async ({
  device,
  backend,
  allowErrors
}) => {
  test.slow();
  allowErrors(/503/, timeLeap);
  const settings = { 'screensaver.isScreenProtectionEnabled': true, 'screensaver.screenProtectionTimer': 2 };
  const page = await openOptions(await device('tv'), 'weather', settings);
  const screensaver = page.getByRole('region', { name: 'Screensaver' });
  await control(page, 'option-show-weather').focus();
  await backend.request('POST', '/__local/faults', [{ path: '/outside/place', status: 503 }]);
  await page.clock.fastForward('02:05');
  await expect(screensaver).toContainText(/Cork.*Feels like/s);
  await expect(screensaver.getByRole('listitem')).toHaveCount(5);
  await page.keyboard.press('Enter');
  await expect(screensaver).toBeHidden();
  await expect(control(page, 'option-show-weather')).toBeChecked();

  await backend.request('POST', '/__local/faults', [{ path: '/outside/forecast', status: 503 }]);
  await page.clock.fastForward('02:05');
  await expect(screensaver).toContainText(/Cork.*Feels like/s);
  await page.keyboard.press('Enter');
  await expect(screensaver).toBeHidden();

  await press(page, 'ArrowDown', 'ArrowDown', 'Enter');
  await expect(control(page, 'dialog-search-city-input')).toBeFocused();
  await page.keyboard.type('Lon\n');
  await expect(control(page, 'dialog-search-city-item-0')).toBeFocused();
  await press(page, 'ArrowDown', 'Enter');
  await expect(control(page, 'dialog-search-city-save-close')).toBeFocused();
  await press(page, 'Enter');
  const question = page.getByRole('alertdialog');
  await expect(question).toContainText('London, Canada?');
  await question.getByRole('button', { name: /Continue|Confirm|Yes/ }).click();
  await expect(control(page, 'option-weather-location-search')).toBeFocused();
  await page.clock.fastForward('02:05');
  await expect(screensaver).toContainText('London');
  await expect(screensaver).not.toContainText('Feels like');
});

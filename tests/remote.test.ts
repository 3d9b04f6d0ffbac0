import type { Locator, Page } from '@playwright/test';
import { expect, test } from './fixtures.ts';

const ring = (page: Page) => page.locator('.tv-focus-ring');
const control = (page: Page, focusId: string) => page.locator(`[data-focus-id="${focusId}"]`);

/** The ring takes one arrow in 150 ms, and a picker none in its first 200 ms. */
async function press(page: Page, ...keys: string[]): Promise<void> {
  for (const key of keys) {
    await page.clock.runFor(250);
    await page.keyboard.press(key);
  }
}

async function expectRingAround(element: Locator): Promise<void> {
  await expect(element).toBeFocused();
  await expect(async () => {
    const { x, y, width, height } = (await element.boundingBox())!;
    const around = { x: x - 6, y: y - 6, width: width + 12, height: height + 12 };
    const roughly = Object.entries(around).map(([name, value]) => [name, expect.closeTo(value, 0)]);
    expect(await ring(element.page()).boundingBox()).toEqual(Object.fromEntries(roughly));
  }).toPass({ timeout: 15_000 });
}

async function openOnTv(page: Page): Promise<Page> {
  await page.setViewportSize({ width: 1920, height: 1080 });
  await page.goto('/dev/remote/');
  await expectRingAround(control(page, 'start'));
  return page;
}

test('the arrows lead the ring along the routes, and a lost place is found again', async ({ device }) => {
  const page = await openOnTv(await device('tv'));
  await expect(ring(page).locator('div')).toHaveCSS('border-color', 'rgb(69, 165, 96)');
  await expect(control(page, 'start')).toHaveCSS('outline-style', 'none');

  await press(page, 'ArrowLeft'); // No such element, so into the group, at its marked entry.
  await expectRingAround(control(page, 'entry-2'));
  await press(page, 'ArrowDown'); // No route: the web view's own movement.
  await expect(control(page, 'entry-3')).toBeFocused();
  await press(page, 'ArrowRight'); // Past a missing and a hidden one.
  await expect(control(page, 'start')).toBeFocused();

  // Two in one moment, from a remote control that sends no codes.
  await page.clock.runFor(250);
  await page.evaluate(() => {
    const options = { key: 'ArrowDown', bubbles: true, cancelable: true };
    for (const _ of [1, 2]) document.activeElement!.dispatchEvent(new KeyboardEvent('keydown', options));
  });
  await expect(control(page, 'format')).toBeFocused();

  await control(page, 'start').focus();
  await press(page, 'ArrowUp');
  await expectRingAround(control(page, 'minutes'));
  await expect(ring(page).locator('div')).toHaveCSS('opacity', '1');

  await control(page, 'minutes').evaluate((element) => {
    element.blur();
    document.body.append(document.createElement('i'));
  });
  await expect(control(page, 'minutes')).toBeFocused();
  await control(page, 'minutes').evaluate((element) => element.remove());
  await expectRingAround(page.locator('main :focus'));

  await page.mouse.move(900, 1000);
  await expect(ring(page)).toBeHidden();
  await press(page, 'ArrowLeft');
  await expect(ring(page)).toBeVisible();
});

test("coming straight back restores focus and scrolling, before the page's own first focus", async ({ device }) => {
  const page = await openOnTv(await device('tv'));
  const scrolled = () => page.getByRole('navigation').evaluate((list) => list.scrollTop);
  await control(page, 'entry-20').focus();
  const offset = await scrolled();
  expect(offset).toBeGreaterThan(0);

  await press(page, 'Enter');
  await expect(control(page, 'detail')).toBeFocused();
  await press(page, 'Backspace');
  await expectRingAround(control(page, 'entry-20'));
  expect(await scrolled()).toBe(offset);

  await press(page, 'Enter');
  await expect(control(page, 'detail')).toBeFocused();
  await press(page, 'Enter');
  await expect(page).toHaveURL(/further/);
  await press(page, 'Backspace');
  await expect(page).toHaveURL(/20/);
  await press(page, 'Backspace');
  await expect(control(page, 'start')).toBeFocused();

  await page.keyboard.press('Control+Shift+H');
  await expect(page.getByLabel('Focus & Scroll Debug')).toContainText('CLEARING STATE: MISMATCH');
});

test('a picker writes only what OK chose, and always gives the focus back', async ({ device }) => {
  const page = await openOnTv(await device('tv'));
  const format = control(page, 'format');
  const ok = page.getByRole('button', { name: 'OK' });
  const pointedAt = page.locator('[data-popover-content] output');

  await press(page, 'ArrowDown');
  await page.keyboard.down('Enter');
  await expect(ok).toBeFocused();
  await page.keyboard.down('Enter'); // Still held.
  await page.keyboard.up('Enter');
  await press(page, 'ArrowDown', 'ArrowLeft', 'ArrowDown', 'Enter');
  await expect(page.getByRole('alert')).toHaveText('Not on this device.');
  await expect(pointedAt).toHaveText('Year first');
  await press(page, 'Backspace');
  await expectRingAround(format);
  await expect(format).toHaveText('US (MM/DD/YYYY)');

  await press(page, 'Enter');
  await expect(ok).toBeFocused();
  await press(page, 'ArrowDown', 'Enter');
  await expect(format).toHaveText('International (DD/MM/YYYY)');
  await expect(format).toBeFocused();
  await expect(ok).toBeHidden();

  const minutes = control(page, 'minutes');
  await minutes.click();
  await page.locator('[data-popover-content]').getByText('9', { exact: true }).click();
  await expect(pointedAt).toHaveText('9');
  await press(page, 'ArrowUp', 'Enter');
  await expect(minutes).toHaveText('8');
  await expect(ok).toBeHidden();
  await minutes.click();
  await expect(ok).toBeFocused();
  await page.clock.runFor(250);
  await page.mouse.click(900, 1040);
  await expect(ok).toBeHidden();
  await expect(minutes).toBeFocused();
});

test('on a phone the ring waits for an arrow outside a text field', async ({ device }) => {
  const page = await device('phone');
  await page.goto('/dev/remote/');
  await expect(ring(page)).toBeAttached();
  await page.clock.runFor(600);
  await page.getByLabel('Name').fill('Ann');
  for (const key of ['ArrowLeft', 'ArrowLeft', 'x', 'Enter']) await page.keyboard.press(key);
  await expect(page.getByLabel('Name')).toHaveValue('Axnn');
  await expect(ring(page)).toBeHidden();

  await control(page, 'start').focus();
  await press(page, 'ArrowDown');
  await expectRingAround(control(page, 'format'));
  await page.getByLabel('Name').press('a');
  await expect(ring(page)).toBeHidden();
});

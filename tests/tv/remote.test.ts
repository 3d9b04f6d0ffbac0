/*
 * Drives the app by key presses and checks where the focus goes and whether a separately drawn
 * ring follows it. The page's clock is moved by hand: keys go through a helper that first lets
 * enough time pass, so a test that wants two keys in one moment has to send them itself. The first
 * three tests start on a development page with the focus on its start element, the fourth uses a
 * real options page, and the last one a phone, where typing and arrows share the keyboard.
 */
import type { Locator, Page } from '@playwright/test';
import { expect, test } from '../fixtures.ts';
import { control, openTv } from '../helpers/tv.ts';

const ring = (page: Page) => page.locator('.tv-focus-ring');

/** The ring takes one arrow in 150 ms, and a picker none in its first 200 ms. */
async function press(page: Page, ...keys: string[]): Promise<void> {
  for (const key of keys) {
    // 250 ms is longer than both waits, and it passes before the key, not after it. So the first
    // key is also taken when a picker has just opened or another call has just ended.
    await page.clock.runFor(250);
    await page.keyboard.press(key);
  }
}

/**
 * The ring lies 6 px outside the element on each side: an element at x 100 with width 200 needs a
 * ring at x 94 with width 212. With 0 digits, closeTo accepts differences below half a pixel. The
 * whole comparison is repeated because either box may still be moving, and a box that is still
 * null just fails that attempt.
 */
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
  // Both events are sent within one call, so no time passes on the page's clock between them. The
  // ring may take only the first, which leads from the start element to the format picker.
  await page.evaluate(() => {
    const options = { key: 'ArrowDown', bubbles: true, cancelable: true };
    for (const _ of [1, 2]) document.activeElement!.dispatchEvent(new KeyboardEvent('keydown', options));
  });
  await expect(control(page, 'format')).toBeFocused();

  await control(page, 'start').focus();
  await press(page, 'ArrowUp');
  await expectRingAround(control(page, 'last'));
  await expect(ring(page).locator('div')).toHaveCSS('opacity', '1');

  // After the blur nothing holds the focus, and the added element changes the document as well.
  // The element itself still exists, so the focus must return to exactly this one.
  await control(page, 'last').evaluate((element) => {
    element.blur();
    document.body.append(document.createElement('i'));
  });
  await expect(control(page, 'last')).toBeFocused();
  // Now there is nothing to return to, so it is enough that something within main gets the focus.
  await control(page, 'last').evaluate((element) => element.remove());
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
  // Had the list never scrolled, the later comparison of offsets would prove nothing.
  expect(offset).toBeGreaterThan(0);

  await press(page, 'Enter');
  await expect(control(page, 'detail')).toBeFocused();
  await press(page, 'Backspace');
  await expectRingAround(control(page, 'entry-20'));
  expect(await scrolled()).toBe(offset);

  // This time the way leads one page further before going back. Two steps back end at the page's
  // usual start element, not at entry 20.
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
  // A second "down" without an "up" arrives as a repeated key. OK already has the focus by then,
  // and the held key must not press it.
  await page.keyboard.down('Enter'); // Still held.
  await page.keyboard.up('Enter');
  // One step down from the US format is the international one, as the end of this test shows; here
  // the wheel ends at "Year first". That choice is refused with an alert, the picker stays open,
  // and leaving it by Back keeps the old value.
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
});

test('a number is picked by mouse and remote together, and a click beside the panel changes nothing', async ({
  device
}) => {
  const page = await openTv(await device('tv'), '/tv/options/visual-customization/?isAutoFocusDisabled=true');
  const picker = control(page, 'option-background-transparency');
  const ok = control(page, 'tv-range-ok-button');
  const panel = page.locator('[data-popover-content]');
  // With 50 on the button, the row clicked is 48, ArrowUp takes the wheel to 47, and OK writes 47.
  const less = Number(await picker.textContent()) - 2;
  await picker.click();
  await expect(ok).toBeFocused();
  // A trial click waits until the button can be clicked and has stopped moving, but doesn't click.
  // The row's position measured next would otherwise be outdated at once.
  await ok.click({ trial: true }); // The panel stands still.
  // Not the locator's click, which may scroll to its row first and so turn the wheel.
  const row = (await panel.getByText(`${less}`, { exact: true }).boundingBox())!;
  await page.mouse.click(row.x + row.width / 2, row.y + row.height / 2);
  await expect(panel.locator('output')).toHaveText(`${less}`);
  await press(page, 'ArrowUp', 'Enter');
  await expect(picker).toHaveText(`${less - 1}`);
  await expect(ok).toBeHidden();
  await picker.click();
  await expect(ok).toBeFocused();
  await page.clock.runFor(250);
  await page.mouse.click(900, 1075);
  await expect(ok).toBeHidden();
  await expect(picker).toBeFocused();
});

test('on a phone the ring waits for an arrow outside a text field', async ({ device }) => {
  const page = await device('phone');
  await page.goto('/members/register/email/');
  await expect(ring(page)).toBeAttached();
  await page.clock.runFor(600);
  await page.getByLabel('Name').fill('Ann');
  // After fill the caret stands behind "Ann". Two steps left put it behind the "A", so "Axnn"
  // proves that the arrows still moved the caret and were not taken for the ring.
  for (const key of ['ArrowLeft', 'ArrowLeft', 'x']) await page.keyboard.press(key);
  await expect(page.getByLabel('Name')).toHaveValue('Axnn');
  await expect(ring(page)).toBeHidden();

  await page.getByRole('button', { name: 'Create an Account' }).focus();
  await press(page, 'ArrowUp');
  await expect(ring(page)).toBeVisible();
  await expectRingAround(page.locator(':focus'));
  await page.getByLabel('Name').press('a');
  await expect(ring(page)).toBeHidden();
});

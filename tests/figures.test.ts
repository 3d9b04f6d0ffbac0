/*
 * Works the charts, the date range, the code scanner and the photo field of /dev/figures/ as a
 * person would, by touch, keys and files. The page is opened afresh before each test, so none
 * builds on another's state. Camera helpers change what the browser can film in the middle of a
 * test, and the last check there is that no camera is left running.
 */
import AxeBuilder from '@axe-core/playwright';
import { filmCode, removeCamera, runningCameras } from './camera.ts';
import { expect, test } from './fixtures.ts';
import { finger } from './touch.ts';

test.beforeEach(({ page }) => page.goto('/dev/figures/').then(() => {}));

test('a chart is read by finger, by keys and as a table', async ({ page }) => {
  const { tap } = await finger(page);
  const tooltip = page.getByRole('tooltip');
  await tap(page.getByRole('slider', { name: 'Blood pressure' }));
  await expect(tooltip).toHaveText(/02\/03\s*SYS\s*142\s*DIA\s*91\s*Pulse\s*74/);
  await page.keyboard.press('ArrowRight');
  // The point for 03/03 has no pulse: the tooltip shows two hyphens for it, while the table
  // further down says "not measured".
  await expect(tooltip).toHaveText(/03\/03\s*SYS\s*124\s*DIA\s*82\s*Pulse\s*--/);
  await page.keyboard.press('Tab');
  // Tab moves on to the next chart. The tags in its name must appear as plain characters.
  await expect(tooltip).toHaveText(/05\/03\s*<b>Glucose<\/b>\s*104/);
  await tap(page.getByRole('heading'));
  await expect(tooltip).toBeHidden();

  const figures = page.getByRole('table', { name: 'Blood pressure' });
  // The row only has to be in the document; toBeAttached doesn't ask whether it can be seen.
  await expect(figures.getByRole('row', { name: '03/03 124 82 not measured' })).toBeAttached();
  expect((await new AxeBuilder({ page }).include('main').analyze()).violations).toEqual([]);
});

test('a custom range counts only once it is applied', async ({ page }) => {
  const press = (name: string) => page.getByRole('button', { name, exact: true }).click();
  const range = page.getByRole('status', { name: 'Range' });
  // innerText reads just once, so the range must be filled in first; an empty text would spoil the
  // comparisons below.
  await expect(range).not.toBeEmpty();
  const week = await range.innerText();
  await press('Custom');
  await expect(page.getByText(/· 7 days/)).toBeVisible();
  await page.getByRole('button', { name: 'Date start' }).click();
  await page.getByRole('spinbutton', { name: 'Year' }).press('ArrowUp');
  await press('Done');
  await expect(page.getByRole('button', { name: 'Apply' })).toBeVisible();
  // The new start date is only a draft at this point, so the range in force still has to be the
  // old week.
  await expect(range).toHaveText(week);
  await press('Apply');
  await expect(range).not.toHaveText(week);
  // Moving the start back a year turns 7 days into 372, or 373 when a 29 February lies between;
  // the pattern takes both.
  await expect(page.getByText(/· 37\d days/)).toBeVisible();
  await press('7d');
  await expect(range).toHaveText(week);
});

test('a code is filmed, or typed where there is no camera, and the camera is given back', async ({ page }) => {
  const field = page.getByRole('textbox', { name: 'Code on a phone' });
  const scan = page.getByRole('button', { name: 'Scan QR Code' }).first();
  const camera = page.getByRole('region', { name: 'Camera' });

  await removeCamera(page);
  await scan.click();
  await expect(camera.getByText('Camera not available or permission denied.')).toBeVisible();
  await camera.getByRole('button', { name: 'Stop Scanning' }).click();
  // The keys arrive one by one: the letter is dropped and a hyphen follows the fourth digit, so
  // 12a345 becomes 1234-5.
  await field.pressSequentially('12a345');
  await expect(field).toHaveValue('1234-5');
  await expect(field).toHaveAccessibleDescription('Code must be in format 0000-0000-0000-0000');

  await filmCode(page);
  await scan.click();
  await camera.getByRole('button', { name: 'Flashlight' }).click();
  await expect(page.getByText('Flashlight is not supported on this device.')).toBeVisible();
  // The filmed text goes on after the code, yet only the code itself may reach the field.
  await filmCode(page, '7305-2268-9014-3351 and more');
  await camera.getByRole('button', { name: 'Switch camera' }).press('Enter');
  await expect(field).toHaveValue('7305-2268-9014-3351');
  await expect(camera).toBeHidden();
  // The camera may stop a moment after its region has vanished, hence the poll.
  await expect.poll(() => runningCameras(page)).toBe(0);
});

test('a photo is cut to a square, and what is no picture is refused', async ({ page }) => {
  const pick = (name: string, buffer: Buffer) =>
    page.getByLabel('Photo').setInputFiles({ name, mimeType: 'image/png', buffer });
  await pick('my.day.png', await page.screenshot());
  // Only the last ending is replaced, so the dot inside "my.day" survives.
  const fitted = page.getByRole('img', { name: 'my.day.webp' });
  await expect(fitted).toHaveJSProperty('naturalWidth', 390);
  await expect(fitted).toHaveJSProperty('naturalHeight', 390);
  // Name and type both claim a picture, so only the attempt to read the content can reveal that it
  // is text.
  await pick('letter.png', Buffer.from('Dear Anna'));
  await expect(page.getByText('Failed to load image for processing.')).toBeVisible();
});

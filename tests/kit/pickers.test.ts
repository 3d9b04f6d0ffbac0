import AxeBuilder from '@axe-core/playwright';
import type { Page } from '@playwright/test';
import { expect, test } from '../fixtures.ts';
import { wheel, wide } from '../helpers/screen.ts';
import { finger } from '../helpers/touch.ts';

const field = (page: Page, name: string) => page.getByRole('button', { name });
const inPicker = (page: Page, name: string) => page.getByRole('dialog').getByRole('button', { name, exact: true });
const shows = (page: Page, name: string, value: string) =>
  expect(wheel(page, name)).toHaveAttribute('aria-valuetext', value);

test.beforeEach(({ page }) => page.goto('/dev/kit/').then(() => {}));

test('a finger turns a wheel, and only Done writes the time', async ({ page }) => {
  const { tap, swipe } = await finger(page);
  const time = field(page, 'Time 08:00');
  await time.scrollIntoViewIfNeeded();
  const before = await time.boundingBox();
  await swipe(time, -100);
  expect((await time.boundingBox())!.y).toBeLessThan(before!.y);
  await expect(page.getByRole('dialog')).toBeHidden();

  await tap(time);
  await shows(page, 'Hour', '08');
  await swipe(wheel(page, 'Hour'), -110);
  await shows(page, 'Hour', '10');
  await tap(wheel(page, 'Minute'), 96);
  await shows(page, 'Minute', '02');
  await tap(inPicker(page, 'Close picker'));
  await expect(page.getByRole('dialog')).toBeHidden();

  await tap(time);
  await shows(page, 'Hour', '08');
  await swipe(wheel(page, 'Hour'), 110);
  await shows(page, 'Hour', '06');
  await tap(inPicker(page, 'Done'));
  await expect(field(page, 'Time 06:00')).toBeVisible();
});

test('after a click on an arrow, a heading or the title, the keys turn the wheel and Enter takes the time', async ({
  page
}) => {
  await field(page, 'Time 08:00').click();
  await inPicker(page, 'Hour').click();
  await page.keyboard.press('ArrowDown');
  await page.getByRole('dialog').getByRole('heading').click();
  await page.keyboard.press('ArrowDown');
  await inPicker(page, 'Next minute').click();
  await page.keyboard.press('ArrowDown');
  await page.keyboard.press('Enter');
  await expect(field(page, 'Time 10:02')).toBeVisible();
});

for (const { style, swiped, tapped } of [
  { style: 'scroll-and-tap', swiped: '10', tapped: '11' },
  { style: 'scroll-only', swiped: '10', tapped: '10' },
  { style: 'tap-only', swiped: '08', tapped: '11' }
]) {
  test(`wheels follow the person's own style: ${style}`, async ({ page }) => {
    const { tap, swipe } = await finger(page);
    await field(page, 'How wheels are set').click();
    await page.getByRole('option', { name: style }).click();
    await field(page, 'Time 08:00').click();
    await expect(page.getByRole('button', { name: 'Next hour' })).toBeVisible({ visible: style !== 'scroll-only' });
    await expect(page.getByRole('dialog').getByText('Minute', { exact: true })).toBeVisible();

    await swipe(wheel(page, 'Hour'), -110);
    await shows(page, 'Hour', swiped);
    // The row below the middle, wherever the list stands now.
    await page.waitForTimeout(300);
    await tap(wheel(page, 'Hour'), 48);
    await shows(page, 'Hour', tapped);
  });
}

test('a touch that the system takes away chooses nothing', async ({ page }) => {
  const { swipe } = await finger(page);
  await field(page, 'Time 08:00').click();
  await swipe(wheel(page, 'Hour'), 4, 'touchCancel');
  await page.waitForTimeout(300);
  await shows(page, 'Hour', '08');
});

test('a mouse turns a wheel row by row, drags it and presses its arrows', async ({ page }) => {
  await page.setViewportSize(wide);
  await field(page, 'Time 08:00').click();
  const hour = wheel(page, 'Hour');
  await hour.hover();
  await page.mouse.wheel(0, 400);
  await shows(page, 'Hour', '09');
  await page.mouse.down();
  await page.mouse.move(640, 100, { steps: 5 });
  await page.mouse.up();
  const dragged = Number(await hour.getAttribute('aria-valuetext'));
  expect(dragged).toBeGreaterThan(12);
  await page.getByRole('button', { name: 'Previous hour' }).click();
  await shows(page, 'Hour', String(dragged - 1));
  await inPicker(page, 'Cancel').click();
  await expect(field(page, 'Time 08:00')).toBeFocused();
});

test('a date is set by keyboard alone, past a shorter month', async ({ page }) => {
  await field(page, 'Birthday 31 March 1944').focus();
  await page.keyboard.press('Enter');
  await expect(wheel(page, 'Day')).toBeFocused();
  expect((await new AxeBuilder({ page }).include('[role="dialog"]').analyze()).violations).toEqual([]);

  await page.keyboard.press('Tab');
  await page.keyboard.press('ArrowDown');
  await shows(page, 'Day', '30 April');
  await page.keyboard.press('ArrowDown');
  await shows(page, 'Day', '31 May');
  await page.keyboard.press('ArrowRight');
  await page.keyboard.press('ArrowUp');
  await page.keyboard.press('Enter');
  await expect(field(page, 'Birthday 31 May 1943')).toBeFocused();
});

test('an option is found below its heading', async ({ page }) => {
  await field(page, 'Relationship Nurse').click();
  await page.keyboard.press('ArrowUp');
  await shows(page, 'Relationship', 'Son');
  await inPicker(page, 'Done').click();
  await expect(field(page, 'Relationship Son')).toBeVisible();
});

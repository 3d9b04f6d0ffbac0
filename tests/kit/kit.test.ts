// The controls, on the page that shows all of them.
import AxeBuilder from '@axe-core/playwright';
import { expect, test } from '../fixtures.ts';

test.beforeEach(async ({ page }) => {
  await page.goto('/dev/kit/');
  await page.getByRole('heading', { name: 'Every state' }).waitFor();
});

for (const [theme, popup] of [
  ['light', 'Frequency'],
  ['dark', 'More options']
] as const) {
  test(`every control is readable and named, ${theme}`, async ({ page }) => {
    test.slow(); // The page is long, and every text on it is measured.
    await page.emulateMedia({ reducedMotion: 'reduce' });
    await page.evaluate((name) => (document.documentElement.className = name), theme);
    await page.getByRole('button', { name: popup }).click();
    const { violations } = await new AxeBuilder({ page }).analyze();
    expect(violations.map(({ id, nodes }) => [id, ...nodes.map(({ html }) => html)])).toEqual([]);
  });
}

test('a select and a menu work by keyboard alone and give the focus back', async ({ page }) => {
  const select = page.getByRole('button', { name: /^Frequency/ });
  await select.focus();
  await page.keyboard.press('Enter');
  await expect(page.getByRole('option', { name: 'Every day' })).toBeFocused();
  await page.keyboard.press('ArrowDown');
  await page.keyboard.press('Enter');
  await expect(select).toHaveText('Every week');
  await expect(select).toBeFocused();

  const menu = page.getByRole('button', { name: 'More options' });
  await menu.focus();
  await page.keyboard.press('Enter');
  await expect(page.getByRole('menuitem', { name: 'Edit' })).toBeFocused();
  await page.keyboard.press('ArrowDown');
  await page.keyboard.press('ArrowDown');
  await page.keyboard.press('Enter');
  await expect(page.getByLabel('Last action')).toHaveText('Delete');
  await expect(menu).toBeFocused();
});

test('a stepper steps once by key and by tap, and runs to its limit while held', async ({ page }) => {
  const stepper = page.getByRole('group', { name: 'Times per day' });
  const increase = stepper.getByRole('button', { name: 'Increase' });
  await expect(stepper.getByRole('button', { name: 'Decrease' })).toBeDisabled();
  await increase.press('Enter');
  await expect(stepper.getByRole('status')).toHaveText('2');
  await increase.click();
  await expect(stepper.getByRole('status')).toHaveText('3');
  await increase.hover();
  await page.mouse.down();
  await expect(stepper.getByRole('status')).toHaveText('12');
  await expect(increase).toBeDisabled();
  await page.mouse.up();
});

test('a switch follows the space bar, and a disabled one nothing', async ({ page }) => {
  const quietHours = page.getByRole('switch', { name: 'Quiet Hours' });
  await quietHours.press('Space');
  await expect(quietHours).not.toBeChecked();
  await page.getByRole('switch', { name: 'Vibration' }).click({ force: true });
  await expect(page.getByRole('switch', { name: 'Vibration' })).not.toBeChecked();
});

test('marks of our own act, all other markup shows as characters', async ({ page }) => {
  const texts = page.getByRole('list', { name: 'Formatted texts' });
  await expect(texts.getByRole('listitem')).toHaveText([
    'Are you sure you want to delete Drink a glass of water?',
    '5 < 6 & 7 > 2, says <b>Ann</b> & Co',
    `Failed: <img src="x" onerror="document.title = 'unsafe'"> <script>document.title = 'unsafe'</script>`,
    'Bold <a href="https://example.org">no link</a>',
    'Hello <b>Ann</b> & Co'
  ]);
  await expect(texts.locator('b')).toHaveText(['Drink a glass of water', 'Bold']);
  await expect(texts.locator('[onclick], img, a')).toHaveCount(0);
});

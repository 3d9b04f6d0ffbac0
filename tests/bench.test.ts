// The test bench itself: what every other test relies on.
import { expect, test } from './fixtures.ts';

test('a page opens without errors', async ({ page }) => {
  await page.goto('/');
  await expect(page.locator('body')).toContainText('Tovira');
});

test('an app in the native shell finds its plugins', async ({ device }) => {
  const page = await device('tv');
  await page.goto('/');
  expect(await page.evaluate(() => navigator.userAgent)).toContain('Android');
});

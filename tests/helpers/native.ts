// The native side of a page that runs on a device.
import { expect, type Page } from '@playwright/test';

/** The options of each call of a plugin's method, the oldest first. */
export const callsOf = (page: Page, name: string) =>
  page.evaluate((name) => window.device.calls.filter(({ method }) => method === name).map((one) => one.options), name);

/** On the desk a plugin first fetches its browser side, so a page can be there before it hears the key. */
export async function pressBack(page: Page): Promise<void> {
  await expect.poll(() => page.evaluate(() => window.device.isHeard('backButton'))).toBe(true);
  await page.evaluate(() => window.device.pressBack());
}

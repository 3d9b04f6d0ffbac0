// The native side of a page that runs on a device.
import type { Page } from '@playwright/test';

/** The options of each call of a plugin's method, the oldest first. */
export const callsOf = (page: Page, name: string) =>
  page.evaluate((name) => window.device.calls.filter(({ method }) => method === name).map((one) => one.options), name);

export const pressBack = (page: Page) => page.evaluate(() => window.device.pressBack());

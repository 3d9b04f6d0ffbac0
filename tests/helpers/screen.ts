// Opening the app, and finding on its screens what a person would.
import { expect, type Page } from '@playwright/test';

type Name = string | RegExp;

export const phone = { width: 390, height: 844 };
export const wide = { width: 1280, height: 800 };

export const loader = (page: Page) => page.locator('#loader-backdrop');
/** It comes with the services. */
export const toaster = (page: Page) => page.locator('section[aria-label^="Notifications"]');

export async function expectStarted(page: Page): Promise<void> {
  await expect(loader(page)).toHaveCount(0);
  // A member's page can be read before them.
  if (path(page).startsWith('/app/')) await expect(toaster(page)).toBeAttached();
}

/** Goes to the address, and waits until no loader lies over the page. */
export async function open(page: Page, address: string): Promise<void> {
  await page.goto(address);
  await expectStarted(page);
}

export const path = (page: Page) => new URL(page.url()).pathname;

export const heading = (page: Page) => page.getByRole('heading', { level: 1 });
export const button = (page: Page, name: Name) => page.getByRole('button', { name, exact: true });
export const link = (page: Page, name: Name) => page.getByRole('link', { name, exact: true });
export const region = (page: Page, name: Name) => page.getByRole('region', { name });
export const wheel = (page: Page, name: Name) => page.getByRole('spinbutton', { name });

export const press = (page: Page, name: Name) => button(page, name).click();
export const follow = (page: Page, name: Name) => link(page, name).click();

/** From the menu behind "More options". */
export async function choose(page: Page, entry: Name): Promise<void> {
  await press(page, 'More options');
  await page.getByRole('menuitem', { name: entry }).click();
}

// A TV in a test: switching it on, and its remote control.
import { expect, type Page } from '@playwright/test';

export const control = (page: Page, focusId: string) => page.locator(`[data-focus-id="${focusId}"]`);

/** A new dialog takes keys a moment after it has come to rest, and for that no clock can be moved. */
async function standStill(): Promise<void> {
  const boxes = [...document.querySelectorAll('[data-dialog-content]')];
  await Promise.allSettled(boxes.flatMap((box) => box.getAnimations()).map(({ finished }) => finished));
}

/** The ring takes no key for 600 ms after a move that wraps round, and a dialog none in its first 350 ms. */
export async function press(page: Page, ...keys: string[]): Promise<void> {
  for (const key of keys) {
    await page.evaluate(standStill);
    await page.clock.runFor(700);
    await page.keyboard.press(key);
  }
}

/** Waits until the remote control is heard. */
export async function awaitTv(page: Page): Promise<void> {
  await expect(page.locator('.tv-focus-ring')).toBeVisible();
}

/** `page` comes from `device('tv')`. */
export async function openTv(page: Page, path = '/tv/', { hasWizard = false } = {}): Promise<Page> {
  await page.setViewportSize({ width: 1920, height: 1080 });
  await page.emulateMedia({ reducedMotion: 'reduce' }); // The ring's glow costs much without a graphics card.
  if (!hasWizard)
    await page.addInitScript(() => localStorage.setItem('tovira-tv.StartWizard.isStartWizardFinished', 'true'));
  await page.goto(path);
  await awaitTv(page);
  return page;
}

/** From every control on screen the arrows lead to every other one, and no text shows as its key. */
export async function expectNoDeadEnds(page: Page): Promise<void> {
  const ids = await page
    .locator(':is(a[href], button, input):enabled:visible, a[href]:visible')
    .evaluateAll((all) => all.map((one) => one.dataset.focusId ?? one.outerHTML));
  const ways = new Map<string, string[]>(ids.map((id) => [id, []]));
  for (const id of ids) {
    for (const key of ['ArrowUp', 'ArrowDown', 'ArrowLeft', 'ArrowRight']) {
      await control(page, id).focus();
      await press(page, key);
      await page.clock.runFor(10); // The web view's own movement comes after the page's.
      ways.get(id)!.push(await page.evaluate(() => (document.activeElement as HTMLElement).dataset.focusId ?? ''));
    }
  }
  for (const start of ids) {
    const reached = new Set([start]);
    for (const id of reached) for (const next of ways.get(id) ?? []) reached.add(next);
    expect([...reached].sort(), `from ${start}`).toEqual([...ids].sort());
  }
  await expect(page.locator('body')).not.toContainText(/(TOVIRA|SHARED)\.\w/);
}

import type { Locator, Page } from '@playwright/test';

/** A finger on the page, as the browser's own input sees it: it scrolls, flings and gets cancelled. */
export async function finger(page: Page) {
  const session = await page.context().newCDPSession(page);
  await session.send('Emulation.setTouchEmulationEnabled', { enabled: true });
  const touch = (type: 'touchStart' | 'touchMove' | 'touchEnd' | 'touchCancel', x = 0, y = 0) =>
    session.send('Input.dispatchTouchEvent', {
      type,
      touchPoints: type === 'touchStart' || type === 'touchMove' ? [{ x, y }] : []
    });

  async function middle(target: Locator) {
    await target.click({ trial: true }); // Waits until it can be pressed.
    const { x, y, width, height } = (await target.boundingBox())!;
    return { x: x + width / 2, y: y + height / 2 };
  }

  return {
    /** Presses that many pixels below the middle. */
    async tap(target: Locator, below = 0): Promise<void> {
      const { x, y } = await middle(target);
      await touch('touchStart', x, y + below);
      await touch('touchEnd');
    },
    /** Moves up (negative) or down, rests and lets go, or is taken away by the system. */
    async swipe(target: Locator, distance: number, end: 'touchEnd' | 'touchCancel' = 'touchEnd'): Promise<void> {
      const { x, y } = await middle(target);
      await touch('touchStart', x, y);
      for (let part = 1; part <= 8; part++) {
        await touch('touchMove', x, y + (distance * part) / 8);
        await page.waitForTimeout(16);
      }
      await page.waitForTimeout(200);
      await touch(end);
    }
  };
}

// For poor eyes and unsteady hands: high contrast, a page at 400 %, double presses, and reports on paper.
import type { Locator } from '@playwright/test';
import { expect, test } from '../fixtures.ts';
import { findDemoAccount } from '../helpers/people.ts';
import { button, heading, open, wide } from '../helpers/screen.ts';

/**
 * As a hand that trembles does, near the right edge, where a card that opens shows other buttons. Each press says when it was
 * made: on a busy machine the second would come so late that it passes for one of its own.
 */
async function pressTwice(control: Locator): Promise<void> {
  await control.scrollIntoViewIfNeeded();
  const page = control.page();
  const { x, y, width, height } = (await control.boundingBox())!;
  const session = await page.context().newCDPSession(page);
  const begin = Date.now() / 1000;
  const press = (after: number, aside: number) =>
    (['mousePressed', 'mouseReleased'] as const).map((type) =>
      session.send('Input.dispatchMouseEvent', {
        ...{ type, button: 'left', clickCount: 1, timestamp: begin + after },
        ...{ x: x + width - 24 + aside, y: y + height / 2 + aside }
      })
    );
  const first = press(0, 0);
  await page.waitForTimeout(120);
  await Promise.all([...first, ...press(0.12, 4)]);
  await session.detach();
}

test('a double press opens a card or a menu and leaves it open, and closes one message', async ({
  demoPerson,
  backend
}) => {
  const { page } = await demoPerson('margaret');
  for (const [address, name] of [
    ['/app/senior/care/', /Anna/],
    ['/app/senior/routine/', /^Ramipril/]
  ] as const) {
    await open(page, address);
    const card = page.getByRole('button', { name });
    await pressTwice(card);
    await expect(card).toHaveAttribute('aria-expanded', 'true');
    await page.waitForTimeout(600);
    await expect(page.getByRole('menu')).toHaveCount(0);
    await pressTwice(button(page, 'More options'));
    await page.waitForTimeout(600);
    await expect(page.getByRole('menu')).toBeVisible();
  }

  // What moves up when the last message goes was not meant.
  await page.evaluate(() => {
    localStorage.setItem('stores.standingMessages', JSON.stringify([{ id: '1', text: 'A ride', at: Date.now() }]));
  });
  await open(page, '/app/dashboard/');
  await pressTwice(button(page, 'Close'));
  await page.waitForTimeout(600);
  await expect(button(page, 'Close')).toHaveCount(0);
  await expect(heading(page)).toHaveText('Today');

  await findDemoAccount(backend, 'anna');
  const { page: caregiver } = await demoPerson('anna');
  await open(caregiver, '/app/dashboard/');
  const senior = caregiver.getByRole('button', { name: /^Margaret/ });
  await pressTwice(senior);
  await caregiver.waitForTimeout(600);
  await expect(senior).toHaveAttribute('aria-expanded', 'true');
  await button(caregiver, 'Collapse').click();
  await expect(senior).toHaveAttribute('aria-expanded', 'false');
});

test("in the system's high contrast, icons and switches can be seen", async ({ demoPerson }) => {
  const { page } = await demoPerson('margaret');
  for (const colorScheme of ['light', 'dark'] as const) {
    await page.emulateMedia({ forcedColors: 'active', colorScheme, reducedMotion: 'reduce' });
    await open(page, '/app/settings/notification-settings/');
    const back = button(page, 'Go back');
    const seen = await back.screenshot();
    await back.locator('span').evaluate((icon) => (icon.style.visibility = 'hidden'));
    expect(seen.equals(await back.screenshot())).toBe(false);

    const vibration = page.getByRole('switch', { name: /^Vibration/ });
    const track = vibration.locator('[aria-hidden] > span').last();
    const colorOf = () => track.locator('..').evaluate((one) => getComputedStyle(one).backgroundColor);
    const before = await colorOf();
    await vibration.click();
    await expect.poll(colorOf).not.toBe(before);
  }
});

test('at 400 % most of the window is left to the page, also while messages wait', async ({ demoPerson }) => {
  const { page, context } = await demoPerson('margaret');
  await page.setViewportSize({ width: 320, height: 200 });
  await open(page, '/app/dashboard/');
  await expect(heading(page)).toBeInViewport();
  await page.mouse.move(160, 100);
  await page.mouse.wheel(0, 300);
  await expect(page.getByRole('banner')).not.toBeInViewport();
  await expect(heading(page)).not.toBeInViewport();
  await expect(page.getByRole('link', { name: 'Vitals' })).toBeInViewport({ ratio: 1 });
  expect((await page.getByRole('navigation', { name: 'Main' }).boundingBox())!.height).toBeLessThan(50);

  const otherTab = await context.newPage();
  await otherTab.goto('/favicon.svg');
  await otherTab.evaluate(
    (texts) => {
      const messages = texts.map((text) => ({ id: text, text, at: Date.now() }));
      localStorage.setItem('stores.standingMessages', JSON.stringify(messages));
    },
    ['Your ride has come', 'Nobody has answered']
  );
  await expect(page.getByText('Your ride has come')).toBeInViewport();
  await page.setViewportSize({ width: 667, height: 320 }); // A phone on its side.
  await page.mouse.wheel(0, 300);
  await expect(page.getByRole('banner')).not.toBeInViewport();
});

test('paper takes the whole width also from a browser that lays it out as the window', async ({
  demoPerson,
  backend
}) => {
  await findDemoAccount(backend, 'margaret');
  const { page } = await demoPerson('anna');
  await page.setViewportSize(wide);
  await open(page, '/app/caregiver/notes/');
  const entry = page.getByText('In good spirits').first();
  await expect(entry).toBeVisible();
  await page.emulateMedia({ media: 'print' });
  expect((await page.locator('main .main > *').last().boundingBox())!.width).toBeGreaterThan(1000);
  await page.goto('/app/caregiver/reports/');
  await expect(page.getByRole('heading', { name: 'Margaret', exact: true })).toBeVisible();
});

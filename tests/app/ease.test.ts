// With the browser's letters turned up, every screen still fits and every button is whole.
import type { Page } from '@playwright/test';
import { newRoutine } from '../../backend/seed.ts';
import { expectAtEase, setTextSize } from '../helpers/ease.ts';
import { expect, test } from '../fixtures.ts';
import { setLine } from '../helpers/lines.ts';
import { loader, phone, wide } from '../helpers/screen.ts';

const button = (page: Page, name: string | RegExp) => page.getByRole('button', { name, exact: true }).first();

async function visit(page: Page, address: string, words: string): Promise<void> {
  await page.goto(address);
  await expect(loader(page)).toBeHidden();
  await expect(page.getByText(words).first()).toBeVisible();
  await expectAtEase(page);
}

/** Opens a dialog by its button, and closes it again. */
async function ask(page: Page, name: string | RegExp): Promise<void> {
  const dialogs = page.locator('[role="dialog"], [role="alertdialog"]');
  await button(page, name).click();
  await expect(dialogs).toHaveCount(1);
  await expectAtEase(page);
  await page.keyboard.press('Escape');
  await expect(dialogs).toHaveCount(0);
}

test.slow();

for (const size of [phone, wide]) {
  test.describe(`${size.width} px`, () => {
    test('the way into the app', async ({ newPerson, page: visitor }) => {
      await visitor.setViewportSize(size);
      await visit(visitor, '/members/login/email/', 'Forgot password?');
      const { page } = await newPerson();
      await page.setViewportSize(size);
      await page.goto('/members/role-selection/');
      await expect(page.getByRole('switch')).toHaveCount(2);
      await expectAtEase(page);
    });

    test('the day and the routines', async ({ newPerson, backend }) => {
      const { page, uid } = await newPerson({ role: 'both' });
      await page.setViewportSize(size);
      await visit(page, '/app/dashboard/', 'Your daily view');
      await visit(page, '/app/senior/routine/', 'Build the schedule');
      const meds = [{ id: '1', name: 'Hydrochlorothiazide', amount: '1', type: 'tablet' as const, dose: '25 mg' }];
      await backend.documents.set(
        'routines/pills',
        newRoutine(uid, new Date(), 0, { routineTypeCode: 'medication', title: 'Evening pills', time: '23:58', meds })
      );
      await page.getByRole('button', { name: 'Evening pills' }).click();
      await expectAtEase(page);
      await page.goto('/app/dashboard/');
      await expect(page.getByRole('heading', { name: 'Evening pills' }).first()).toBeVisible();
      await expectAtEase(page);
      await visit(page, '/app/senior/routine/add/medication/', 'Never miss');
      await ask(page, '+ Add medication');
    });

    test('the settings', async ({ newPerson }) => {
      const { page } = await newPerson({ role: 'senior' });
      await page.setViewportSize(size);
      await visit(page, size.width < 1024 ? '/app/settings/' : '/app/settings/privacy-security/', 'Hello, Anna');
      await ask(page, /^Quiet Hours/);
      await ask(page, /^Regional Units/);
      await visit(page, '/app/settings/privacy-security/', 'App Lock');
      await ask(page, /^Logout/);
      await ask(page, /^Delete My Account/);
    });
  });
}

test('questions and pickers', async ({ page }) => {
  await page.goto('/dev/kit/');
  for (const name of ['Delete a routine', 'Delete with a code', 'Warning', 'Time 08:00']) await ask(page, name);

  await page.setViewportSize({ width: 390, height: 560 });
  await setTextSize(page, 200);
  await button(page, 'Delete a routine').click();
  await expect(page.getByRole('alertdialog').getByRole('button', { name: /^No/ })).toBeInViewport({ ratio: 1 });
});

test('without a network the buttons of the header can still be pressed', async ({ page, context }) => {
  await page.setViewportSize({ width: 320, height: 640 });
  await visit(page, '/members/login/email/', 'Forgot password?');
  await setLine(context, 'off');
  await expect(page.getByText('You are offline')).toBeInViewport({ ratio: 1 });
  await expect.poll(async () => (await page.getByText('You are offline').boundingBox())!.height).toBeGreaterThan(20);
  expect((await page.getByText('You are offline').boundingBox())!.height).toBeLessThan(26);
  await button(page, 'Go back').click({ position: { x: 24, y: 2 }, trial: true });
});

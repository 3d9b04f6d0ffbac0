// The test bench itself: what every other test relies on.
import { expect, linkPeople, overtaken, test } from '../fixtures.ts';
import { press } from '../helpers/tv.ts';

test('two people see one record, and a moved clock moves both', async ({ backend, newPerson, allowErrors }) => {
  allowErrors(/took too long/); // The clock leaps over whatever the start has under way.
  const margaret = await newPerson({ role: 'senior', profile: { nickname: 'Margaret' } });
  const anna = await newPerson({ role: 'caregiver' });
  await linkPeople(backend, margaret, anna);
  await margaret.page.goto('/app/settings/');
  await expect(margaret.page.getByText('Hello, Margaret')).toBeVisible();
  await anna.page.goto('/app/settings/');
  await expect(anna.page.getByText('Hello, Anna')).toBeVisible();

  await backend.documents.update(`profiles/${margaret.uid}`, { nickname: 'Maggie' });
  await expect(margaret.page.getByText('Hello, Maggie')).toBeVisible();

  await backend.advanceClock(90);
  const pageTime = await anna.page.evaluate(() => Date.now());
  const { now } = await backend.request<{ now: string }>('GET', '/__local/clock');
  expect(Math.abs(pageTime - Date.parse(now))).toBeLessThan(5000);
  await backend.documents.update(`profiles/${margaret.uid}`, { nickname: 'Margie' });
  await expect(margaret.page.getByText('Hello, Margie')).toBeVisible();
});

test('a person turns the browser into a device, and it stays one', async ({ page, allowErrors }) => {
  allowErrors(/Broken/);
  await page.goto('/?__device=tablet');
  await page.waitForURL('**/members/');
  await page.goto('/members/login/');
  await page.getByText('Device: tablet').click();
  await page.evaluate(() => window.device.reject('Essentials.checkPermissions', 'Broken'));
  await page.getByRole('button', { name: 'Grant all permissions' }).click();
  await page.getByRole('button', { name: 'Back to a browser' }).click();
  await expect(page.getByText('Device: tablet')).toBeHidden();
});

test("the TV fits a laptop's window, and takes its keys", async ({ page, allowErrors }) => {
  allowErrors(overtaken);
  await page.setViewportSize({ width: 1280, height: 640 });
  await page.emulateMedia({ reducedMotion: 'reduce' });
  await page.goto('/?__device=tv');
  const tv = page.frameLocator('iframe');
  await expect(tv.getByRole('button', { name: 'English (EN)', exact: true })).toBeFocused();
  await expect(tv.locator('.tv-focus-ring')).toBeVisible();
  await expect(page.getByTitle('TV')).toBeInViewport({ ratio: 0.99 });
  await press(page, 'ArrowRight');
  await expect(tv.getByRole('button', { name: 'Continue' })).toBeFocused();
});

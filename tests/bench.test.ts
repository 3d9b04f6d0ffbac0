// The test bench itself: what every other test relies on.
import { expect, linkPeople, test } from './fixtures.ts';

test('two people see one record, and a moved clock moves both', async ({ backend, newPerson }) => {
  const margaret = await newPerson({ role: 'senior', profile: { nickname: 'Margaret' } });
  const anna = await newPerson({ role: 'caregiver' });
  await linkPeople(backend, margaret, anna);
  for (const { page, email } of [margaret, anna]) {
    await page.goto('/dev/people/');
    await expect(page.getByLabel('Signed in')).toHaveText(email);
  }
  await expect(margaret.page.getByLabel('Profile')).toContainText('"nickname": "Margaret"');
  await expect(anna.page.getByLabel('Profile')).toContainText('"nickname": "Anna"');

  await backend.documents.update(`profiles/${margaret.uid}`, { nickname: 'Maggie' });
  await expect(margaret.page.getByLabel('Profile')).toContainText('"nickname": "Maggie"');

  await backend.advanceClock(90);
  const pageTime = await anna.page.evaluate(() => Date.now());
  const { now } = await backend.request<{ now: string }>('GET', '/__local/clock');
  expect(Math.abs(pageTime - Date.parse(now))).toBeLessThan(5000);
  await backend.documents.update(`profiles/${margaret.uid}`, { nickname: 'Margie' });
  await expect(margaret.page.getByLabel('Profile')).toContainText('"nickname": "Margie"');
});

test('a person turns the browser into a device, and it stays one', async ({ page }) => {
  await page.goto('/?__device=tablet');
  await page.goto('/dev/device/');
  await expect(page.getByLabel('Interface')).toHaveText('Tablet');
  await page.getByText('Device: tablet').click();
  await page.evaluate(() => window.device.reject('Essentials.checkPermissions', 'Broken'));
  await page.getByRole('button', { name: 'Grant all permissions' }).click();
  await page.getByRole('button', { name: 'Back to a browser' }).click();
  await expect(page.getByText('Device: tablet')).toBeHidden();
});

// What the settings show while something else happens to the profile, or nothing can be saved.
import { expect, test } from './fixtures.ts';

test('hours that are being chosen stay when the profile changes meanwhile', async ({ newPerson, backend }) => {
  const { page, uid } = await newPerson({ role: 'senior' });
  await page.goto('/app/settings/');
  await page.getByRole('button', { name: /^Quiet Hours/ }).click();
  const from = page.getByRole('button', { name: /FROM/ });
  await from.click();
  await page.getByRole('spinbutton', { name: 'Hour' }).press('ArrowUp');
  await page.getByRole('dialog', { name: 'Quiet Hours From' }).getByRole('button', { name: 'Done' }).click();
  await expect(from).toContainText('22:00');

  // So far the hours are confirmed only in the inner dialog, and the outer one is still open. This
  // write goes to the same profile document that will hold them.
  await backend.documents.update(`profiles/${uid}`, { nickname: 'Anna Maria' });
  // Seeing the new nickname proves that the change has reached the page. Without this wait, the
  // next check could pass before anything had changed.
  await expect(page.getByText('Hello, Anna Maria')).toBeAttached();
  await expect(from).toContainText('22:00');
  await page.getByRole('dialog', { name: 'Quiet Hours', exact: true }).getByRole('button', { name: 'Done' }).click();
  // Polled, as the write may still be under way when the dialog closes.
  await expect
    .poll(() => backend.documents.get(`profiles/${uid}`))
    .toMatchObject({ quietHours: { from: '22:00', until: '07:00' } });
});

test('a switch that could not be saved goes back', async ({ newPerson, allowErrors }) => {
  allowErrors(/ClientError|ERR_|RPC_ERROR/);
  const { page, context } = await newPerson({ role: 'senior' });
  await page.goto('/app/settings/privacy-security/');
  const appLock = page.getByRole('switch', { name: 'App Lock' });
  await appLock.click();
  await expect(page.getByText('Settings saved!')).toBeVisible();
  await expect(appLock).toBeChecked();

  // The save before this has made "on" the stored state, so the click that fails offline must end
  // at "on" again.
  await context.setOffline(true);
  await appLock.click();
  await expect(page.getByText('Failed to save settings.')).toBeVisible();
  await expect(appLock).toBeChecked();
});

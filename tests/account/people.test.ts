// An account and its profile: how they come to be, outlast a start without a connection, and end.
import { newRoutine } from '../../backend/seed.ts';
import { expect, overtaken, test } from '../fixtures.ts';
import { cutOff, setLine } from '../helpers/lines.ts';
import { createAccount, keepSignedIn } from '../helpers/people.ts';
import { open, press } from '../helpers/screen.ts';

test('a new account in two tabs at once has one complete profile', async ({ newPerson, backend }) => {
  const { page, context, uid, email } = await newPerson();
  const stored = async () => (await backend.documents.get(`profiles/${uid}`))!;
  await backend.documents.delete(`profiles/${uid}`);
  const secondTab = await context.newPage();
  await Promise.all([page, secondTab].map((tab) => tab.goto('/members/role-selection/')));
  await expect.poll(stored).toBeTruthy();
  const first = await stored();
  const aCode = expect.stringMatching(/^\d{4}-\d{4}-\d{4}-\d{4}$/);
  const quietHours = { from: '23:00', until: '07:00' };
  expect(first).toMatchObject({ id: uid, email, caregiverLinkCode: aCode, seniorLinkCode: aCode, quietHours });
  expect(first.seniorLinkCode).not.toBe(first.caregiverLinkCode);

  await page.getByRole('switch', { name: 'I am a Senior' }).click();
  await page.getByRole('button', { name: 'Continue' }).click();
  await expect(page.getByText('Registration Completed!')).toBeVisible();
  await secondTab.waitForURL('**/app/dashboard/');
  await secondTab.goto('/app/senior/care/');
  await expect(secondTab.getByText('You are always in control!')).toBeVisible();
  const { createdAt, seniorLinkCode, caregiverLinkCode } = first;
  expect(await stored()).toMatchObject({ isSenior: true, createdAt, seniorLinkCode, caregiverLinkCode });
});

test('without a connection at the start, person, profile and devices stay, and all goes on when it returns', async ({
  newPerson,
  backend,
  allowErrors
}) => {
  allowErrors(/ClientError/);
  const { page, uid } = await newPerson({ role: 'senior' });
  await page.goto('/app/settings/connected-devices/list/');
  await expect(page.getByText('Master Device')).toBeAttached();

  const services = /google\.firestore|\/v1\/projects|identitytoolkit/;
  await cutOff(page, services);
  await page.goto('about:blank');
  // The database gives up and says what it has in memory: nothing.
  const isGivenUp = page.waitForEvent('console', (message) => message.text().includes('Could not reach'));
  await page.goto('/app/settings/connected-devices/list/');
  await isGivenUp;
  await page.getByRole('button', { name: 'Go back' }).click({ trial: true });
  await expect(page.getByText('Master Device')).toBeAttached();
  await page.getByRole('button', { name: 'Go back' }).click();
  await expect(page.getByText('Hello, Anna')).toBeVisible();

  await page.unroute(services);
  await backend.documents.update(`profiles/${uid}`, { nickname: 'Anna Maria' });
  // The pause between the database's tries has grown meanwhile.
  await expect(async () => {
    await page.clock.fastForward(60_000);
    await expect(page.getByText('Hello, Anna Maria')).toBeVisible({ timeout: 8000 });
  }).toPass();
});

test('a profile that could not be made at the first start is made when the network returns', async ({
  newPerson,
  backend,
  allowErrors
}) => {
  allowErrors(/ClientError/);
  const { page, context, uid, email } = await newPerson();
  await backend.documents.delete(`profiles/${uid}`);
  const writes = /\/v1\/projects/;
  await cutOff(page, writes);
  const failure = page.waitForEvent('console', (message) => message.text().includes('checkAndCreateUserProfile'));
  await page.goto('/members/role-selection/');
  await failure;
  await page.unroute(writes);
  await setLine(context, 'off');
  await setLine(context, 'good');
  await expect.poll(() => backend.documents.get(`profiles/${uid}`)).toMatchObject({ email });
});

test('closing the account signs its other devices out, and no page load opens it again', async ({
  newPerson,
  backend,
  allowErrors
}) => {
  allowErrors(/status of 40[013]|ClientError|permission/i); // Whatever was under way for the account.
  const { page, uid, idToken } = await newPerson({ role: 'senior' });
  const isOutside = (url: URL) => !url.pathname.startsWith('/app/');
  await page.goto('/app/settings/');
  await expect(page.getByText('Hello, Anna')).toBeVisible();
  await backend.request('POST', '/api/tovira/deactivate-account', { idToken });
  await page.waitForURL(isOutside);
  await page.goto('/app/dashboard/');
  await page.waitForURL(isOutside);
  expect(await backend.documents.get(`profiles/${uid}`)).toMatchObject({ isDeleted: true });
});

test('a tab that stays open follows the next person, whose name reaches it before their sign-in', async ({
  newPerson,
  backend,
  allowErrors
}) => {
  allowErrors(overtaken);
  const { page, context } = await newPerson({ role: 'caregiver' });
  await open(page, '/app/settings/privacy-security/');
  await press(page, /^Logout/);
  await press(page, "Yes, I'm sure");
  await expect(page).toHaveURL('/');
  const margaret = await createAccount(backend, 'senior');
  const otherTab = await context.newPage();
  await otherTab.goto('/favicon.svg'); // Shares the storage, and has no app.
  const profile = { ...(await backend.documents.get(`profiles/${margaret.uid}`)), id: margaret.uid };
  await otherTab.evaluate((own) => {
    localStorage.setItem('stores.profile', JSON.stringify(own));
    localStorage.setItem('stores.auth.user', JSON.stringify({ uid: own.id, providerData: [] }));
  }, profile);
  await page.waitForTimeout(1000); // What asks too early is refused, and never asks again.
  await keepSignedIn(otherTab, margaret);
  const aHabit = newRoutine(margaret.uid, new Date(), 0, { routineTypeCode: 'daily-habit', title: 'Cat' });
  await backend.documents.set('routines/cat', aHabit);
  await expect.poll(() => page.evaluate(() => localStorage.getItem('stores.routines'))).toContain('Cat');
});

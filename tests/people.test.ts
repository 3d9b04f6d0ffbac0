// People, their profiles and devices: driven through /dev/people/, which does what the app does at a sign-in.
import type { Page } from '@playwright/test';
import { expect, test } from './fixtures.ts';
import { setLine } from './lines.ts';

async function start(page: Page, name: string, ...args: unknown[]): Promise<void> {
  await page.getByLabel('Function').fill(name);
  await page.getByLabel('Arguments').fill(JSON.stringify(args));
  await page.getByRole('button', { name: 'Call' }).click();
}

async function call(page: Page, name: string, ...args: unknown[]): Promise<string> {
  await start(page, name, ...args);
  const result = page.getByLabel('Result');
  await expect(result).toHaveText(/^(done|failed)/);
  return result.innerText();
}

/** Signing out ends on the public start page. */
async function leave(page: Page, name: string, ...args: unknown[]): Promise<void> {
  await start(page, name, ...args);
  await page.waitForURL((url) => url.pathname === '/');
  await page.goto('/dev/people/');
}

const profileOn = (page: Page) => page.getByLabel('Profile');

test('a new account in two tabs at once has one complete profile', async ({ newPerson, backend, allowErrors }) => {
  allowErrors(/409 .*documents:commit/); // The slower tab is told that the profile is there.
  const anna = await newPerson();
  await backend.documents.delete(`profiles/${anna.uid}`);
  const secondTab = await anna.context.newPage();
  await Promise.all([anna.page.goto('/dev/people/'), secondTab.goto('/dev/people/')]);

  expect(await call(anna.page, 'updateUserProfile', { isSenior: true })).toMatch(/^done/);
  const stored = await backend.documents.get(`profiles/${anna.uid}`);
  await expect(profileOn(secondTab)).toContainText('"isSenior": true');

  await anna.page.reload();
  await expect(profileOn(anna.page)).toContainText(anna.email);
  expect(await backend.documents.get(`profiles/${anna.uid}`)).toEqual(stored);
  expect(stored).toMatchObject({
    id: anna.uid,
    email: anna.email,
    isSenior: true,
    caregiverLinkCode: expect.stringMatching(/^\d{4}-\d{4}-\d{4}-\d{4}$/),
    seniorLinkCode: expect.stringMatching(/^\d{4}-\d{4}-\d{4}-\d{4}$/),
    quietHours: { from: '23:00', until: '07:00' }
  });
  expect(stored!.seniorLinkCode).not.toBe(stored!.caregiverLinkCode);
});

test('without a connection at the start, person, profile and devices stay, and all goes on when it returns', async ({
  newPerson,
  backend,
  allowErrors
}) => {
  allowErrors(/ERR_|ClientError|Could not reach/);
  const anna = await newPerson({ role: 'senior', profile: { nickname: 'Anna' } });
  const { page } = anna;
  const devices = page.getByLabel('Devices');
  await page.goto('/dev/people/');
  await call(page, 'registerWebMasterDevice', anna.uid);
  await expect(devices).toContainText('"devicePriority": "master"');

  const database = ['/google.firestore', '/v1/projects', '/identitytoolkit'].map((path) => ({ path, drop: true }));
  await backend.faults(database);
  // The database gives up and says what it has in memory: nothing.
  const isGivenUp = page.waitForEvent('console', (message) => message.text().includes('Could not reach'));
  await page.reload();
  await isGivenUp;
  await expect(page.getByLabel('Signed in')).toHaveText(anna.email);
  await expect(profileOn(page)).toContainText('"nickname": "Anna"');
  await expect(devices).toContainText('"devicePriority": "master"');

  await backend.faults([]);
  await backend.documents.update(`profiles/${anna.uid}`, { nickname: 'Anna Maria' });
  await page.clock.fastForward(60_000);
  await expect(profileOn(page)).toContainText('"nickname": "Anna Maria"');
});

test('a profile that could not be made at the first start is made when the network returns', async ({
  newPerson,
  backend,
  allowErrors
}) => {
  allowErrors(/ERR_|ClientError|Could not reach|RPC_ERROR/);
  const anna = await newPerson();
  await backend.documents.delete(`profiles/${anna.uid}`);
  await backend.faults([{ path: '/v1/projects', drop: true }]);
  const failure = anna.page.waitForEvent('console', (message) => message.text().includes('checkAndCreateUserProfile'));
  await anna.page.goto('/dev/people/');
  await failure;
  await backend.faults([]);
  await setLine(anna.context, 'off');
  await setLine(anna.context, 'good');
  await expect(profileOn(anna.page)).toContainText(anna.email);
});

test('whoever signs in next finds nothing of the person before', async ({ newPerson, allowErrors }) => {
  allowErrors(/403 \(Forbidden\)/); // What was being asked when the person left.
  const margaret = await newPerson({ role: 'senior', profile: { nickname: 'Margaret', allergies: 'Penicillin' } });
  const shared = margaret.page;
  await shared.goto('/dev/people/');
  await call(shared, 'registerWebMasterDevice', margaret.uid);
  await expect(shared.getByLabel('Devices')).toContainText(margaret.uid);
  // As the pages of a longer visit leave it.
  await shared.evaluate(() => {
    const records = JSON.stringify([{ id: 'one', title: 'Penicillin', note: 'Penicillin' }]);
    for (const key of Object.keys(localStorage)) {
      if (localStorage.getItem(key) === '[]') localStorage.setItem(key, records);
    }
    for (const key of ['stores.routines', 'tovira.caregiverNotes:v1', 'tovira.vitals.bp.overview:v1']) {
      localStorage.setItem(key, records);
    }
  });
  await shared.reload();
  await expect(profileOn(shared)).toContainText('Penicillin');

  await leave(shared, 'logout');
  await expect(shared.getByLabel('Signed in')).toHaveText('nobody');
  const josef = await newPerson({ role: 'caregiver', profile: { nickname: 'Josef' } });
  expect(await call(shared, 'signInWithEmail', josef.email, josef.password)).toMatch(/^done/);
  await expect(profileOn(shared)).toContainText('Josef');

  const traces = await shared.evaluate(() => JSON.stringify({ ...localStorage, ...sessionStorage }));
  const text = traces + (await shared.locator('body').innerText());
  for (const secret of ['Margaret', 'Penicillin', margaret.uid, margaret.email]) expect(text).not.toContain(secret);
});

test('a TV is linked by the code on its screen, once, for at most six seniors', async ({ newPerson, backend }) => {
  const anna = await newPerson({ role: 'senior' });
  await anna.page.goto('/dev/people/');
  await expect(profileOn(anna.page)).toContainText(anna.uid);
  const hoursAgo = (hours: number) => new Date(Date.now() - hours * 3_600_000).toISOString();
  const seniors = ['a', 'b', 'c', 'd', 'e', 'f'];
  const televisions = {
    fresh: { linkCodeGeneratedAt: hoursAgo(71), linkedSeniorProfileIds: seniors.slice(1) },
    old: { linkCodeGeneratedAt: hoursAgo(73) },
    full: { linkCodeGeneratedAt: hoursAgo(1), linkedSeniorProfileIds: seniors }
  };
  for (const [name, fields] of Object.entries(televisions)) {
    await backend.documents.set(`devices/${anna.uid}-${name}`, {
      deviceType: 'tv',
      deviceName: 'Living room',
      linkCode: `${anna.uid}-${name}`,
      linkedSeniorProfileIds: [],
      linkedSeniors: {},
      ...fields
    });
  }

  const link = (code: string) => call(anna.page, 'linkSeniorToDevice', `${anna.uid}-${code}`, anna.uid);
  expect(await link('fresh')).toMatch(/^done/);
  await expect(anna.page.getByLabel('Devices')).toContainText('Living room');
  expect(await link('fresh')).toBe('failed Your account is already linked to this device.');
  expect(await link('old')).toMatch(/^failed No device found with that code, or the code has expired\./);
  expect(await link('unknown')).toMatch(/^failed No device found/);
  expect(await link('full')).toMatch(/^failed This device already has 6 seniors linked\./);

  const id = `${anna.uid}-fresh`;
  expect(await call(anna.page, 'updateDeviceSettings', id, anna.uid, { deviceName: 'Kitchen' })).toMatch(/^done/);
  await expect(anna.page.getByLabel('Devices')).toContainText('Kitchen');
  expect(await call(anna.page, 'unlinkSeniorFromDevice', id, anna.uid)).toMatch(/^done/);
  await expect(anna.page.getByLabel('Devices')).toHaveText('[]');
});

test('a new password needs the old one', async ({ newPerson, allowErrors }) => {
  allowErrors(/400 \(Bad Request\)/);
  const anna = await newPerson({ role: 'senior' });
  const { page, email, password } = anna;
  await page.goto('/dev/people/');
  await expect(profileOn(page)).toContainText(email);
  expect(await call(page, 'changePassword', email, 'a guess', 'new-password')).toMatch(/auth\/invalid-credential/);
  expect(await call(page, 'changePassword', email, password, 'new-password')).toMatch(/^done/);
  await call(page, 'endSession');
  await expect(page.getByLabel('Signed in')).toHaveText('nobody');
  expect(await call(page, 'signInWithEmail', email, password)).toMatch(/auth\/invalid-credential/);
  expect(await call(page, 'signInWithEmail', email, 'new-password')).toMatch(/^done/);
  await expect(profileOn(page)).toContainText(email);
});

test('closing the account signs its other devices out, and no page load opens it again', async ({
  newPerson,
  backend,
  allowErrors
}) => {
  allowErrors(/400 \(Bad Request\)|401 \(Unauthorized\)|ClientError/);
  const { page, uid, email, idToken } = await newPerson({ role: 'senior' });
  await page.goto('/dev/people/');
  await expect(profileOn(page)).toContainText(email);
  await backend.request('POST', '/api/tovira/deactivate-account', { idToken });
  await expect(page.getByLabel('Signed in')).toHaveText('nobody');
  await page.goto('/app/dashboard/');
  await page.waitForURL((url) => !url.pathname.startsWith('/app/'));
  expect(await backend.documents.get(`profiles/${uid}`)).toMatchObject({ isDeleted: true });
});

test('an account is closed only by its password, and comes back with its role', async ({
  newPerson,
  backend,
  allowErrors
}) => {
  allowErrors(/400 \(Bad Request\)|500 \(Internal|ClientError/);
  const anna = await newPerson({ role: 'senior', profile: { nickname: 'Anna' } });
  const { page, email, password } = anna;
  await page.goto('/dev/people/');
  await expect(profileOn(page)).toContainText(email);

  expect(await call(page, 'deactivateAccount', {})).toBe('failed PASSWORD_REQUIRED');
  await backend.faults([{ path: '/api/tovira/deactivate-account', status: 500 }]);
  expect(await call(page, 'deactivateAccount', { password })).toBe('failed SERVER_ERROR_500');
  await expect(profileOn(page)).toContainText(email);
  await backend.faults([]);

  await leave(page, 'deactivateAccount', { password });
  expect(await backend.documents.get(`profiles/${anna.uid}`)).toMatchObject({ isDeleted: true });
  await expect(page.getByLabel('Signed in')).toHaveText('nobody');
  await call(page, 'signInWithEmail', email, password);
  await expect(profileOn(page)).toContainText('"isSenior": true');
  await expect(profileOn(page)).toContainText('"isDeleted": false');
});

// The records of a care circle without a network, and in great numbers.
import type { Fields } from '../helpers/backend.ts';
import { expect, linkPeople, overtaken, test } from '../fixtures.ts';
import { cutOff, setLine } from '../helpers/lines.ts';
import { createAccount, manageSenior } from '../helpers/people.ts';
import { aSilentRoutine } from '../helpers/records.ts';
import { open } from '../helpers/screen.ts';

const minutesFromNow = (minutes: number) => new Date(Date.now() + minutes * 60_000).toISOString();

const aSchedule = (seniorProfileId: string, minutes: number, fields: Fields = {}): Fields => ({
  seniorProfileId,
  routineId: 'pills',
  scheduledTime: minutesFromNow(minutes),
  status: 'active',
  userAction: 'none',
  isDeleted: false,
  ...fields
});

test('answers given without a network reach the dose they were meant for, and no other', async ({
  newPerson,
  backend,
  allowErrors
}) => {
  allowErrors(overtaken);
  const { page, uid } = await newPerson({ role: 'senior' });
  const schedules = {
    yesterday: aSchedule(uid, -24 * 60, { status: 'executed', userAction: 'taken' }),
    now: aSchedule(uid, -2),
    tomorrow: aSchedule(uid, 24 * 60, { status: 'upcoming' }),
    otherNow: aSchedule(uid, -1, { routineId: 'drops' }),
    ancient: aSchedule(uid, -9 * 24 * 60, { routineId: 'salve' }),
    timedOut: aSchedule(uid, -3, { routineId: 'tea', status: 'timeout' })
  };
  for (const [id, schedule] of Object.entries(schedules))
    await backend.documents.set(`routineSchedules/${id}`, schedule);

  const respondedAt = Date.now();
  const answer = { scheduleId: null, userAction: 'taken', status: null, deviceId: 'phone', respondedAt };
  const kept = [
    { ...answer, routineId: 'pills' },
    { ...answer, routineId: 'pills', respondedAt: respondedAt + 5000 },
    { ...answer, routineId: 'drops', scheduleId: 'otherNow' },
    { ...answer, routineId: 'tea' },
    { ...answer, routineId: 'salve', respondedAt: respondedAt - 8 * 86_400_000 }
  ];
  await page.goto('/favicon.svg');
  await page.evaluate((kept) => localStorage.setItem('stores.offlineResponseQueue', JSON.stringify(kept)), kept);
  await page.goto('/app/settings/');

  await page.waitForFunction(() => (localStorage.getItem('stores.offlineResponseQueue') ?? '[]') === '[]');
  const stored = await backend.documents.list('routineSchedules');
  expect(Object.fromEntries(stored.map(({ id, userAction }) => [id, userAction]))).toEqual({
    yesterday: 'taken',
    now: 'taken',
    tomorrow: 'none',
    otherNow: 'taken',
    ancient: 'none',
    timedOut: 'none'
  });
  expect(stored.find(({ id }) => id === 'now')!.deviceDetails).toMatchObject({ phone: { response: 'acknowledged' } });
});

test('an address answers a dose that rings, and none that is still to come', async ({ newPerson, backend }) => {
  const { page, uid, context } = await newPerson({ role: 'senior' });
  await backend.documents.set('routineSchedules/later', aSchedule(uid, 12 * 60, { status: 'upcoming' }));
  await backend.documents.set('routineSchedules/now', aSchedule(uid, -2));
  for (const query of ['later', 'later&alertAction=taken']) {
    await open(page, `/app/senior/routine/?alertScheduleId=${query}`);
    await expect(page).toHaveURL(/routine\/$/);
    await page.waitForTimeout(3000); // Enough for an answer, or for a card that asks for one.
    await expect(page.getByRole('alertdialog')).toHaveCount(0);
  }
  expect(await backend.documents.get('routineSchedules/later')).toMatchObject({ userAction: 'none' });
  // A silent line delays it, even past the closing of the page.
  await setLine(context, 'silent');
  await page.goto('/app/senior/routine/?alertScheduleId=now&alertAction=taken');
  await expect(page.getByText('Response saved')).toBeVisible();
  await page.goto('about:blank');
  await setLine(context, 'good');
  await open(page, '/app/dashboard/');
  await expect.poll(() => backend.documents.get('routineSchedules/now')).toMatchObject({ userAction: 'taken' });
});

test('a caregiver who manages a senior starts without a network, and all is there', async ({
  newPerson,
  backend,
  allowErrors
}) => {
  allowErrors(/ClientError/); // Whatever a start asks for goes unanswered.
  test.slow();
  const senior = await createAccount(backend, 'senior', { nickname: 'Margaret' });
  const other = await createAccount(backend, 'caregiver', { nickname: 'Clara' });
  const { page, ...caregiver } = await newPerson({ role: 'caregiver', profile: { nickname: 'Ben' } });
  for (const one of [caregiver, other]) await linkPeople(backend, senior, one);
  await backend.documents.set('routines/pills', aSilentRoutine(senior.uid, 'Morning pills'));
  const main = page.getByRole('main');
  const openTab = (name: string) => page.getByRole('link', { name, exact: true }).click();
  async function expectAll(routine: string, ownName = 'Ben'): Promise<void> {
    await openTab('Care');
    for (const name of ['Clara', ownName]) await expect(main.getByText(name, { exact: true })).toBeVisible();
    await openTab('Routine');
    await expect(main).toContainText(routine);
    await expect(page.getByRole('banner')).toContainText('Margaret');
  }
  await manageSenior(page, backend, senior, caregiver);
  await expectAll('Morning pills');

  // The page itself comes from the device, as in the app; only the database is out of reach.
  const database = /google\.firestore|\/v1\/projects/;
  await cutOff(page, database);
  await page.goto('about:blank');
  await page.addInitScript(() => {
    const { setItem } = Storage.prototype;
    Storage.prototype.setItem = function (key, value) {
      if (key === 'stores.routines' && value === '[]') sessionStorage.wereRoutinesGone = 'yes';
      setItem.call(this, key, value);
    };
  });
  // From then on, the database answers by itself that nothing exists.
  const givenUp = page.waitForEvent('console', (message) => /Could not reach/.test(message.text()));
  await page.goto('/app/senior/routine/');
  await backend.documents.update('routines/pills', { title: 'Evening pills' });
  await givenUp;
  await expectAll('Morning pills');

  await page.unroute(database);
  await page.evaluate(() => window.dispatchEvent(new Event('online')));
  await expect(main).toContainText('Evening pills');
  expect(await page.evaluate(() => sessionStorage.wereRoutinesGone)).toBeUndefined();

  // A change of the own link leaves the other caregiver in the list; after the visit only the own link is left.
  await backend.documents.update(`profileLinks/${senior.uid}_${caregiver.uid}`, { title: 'My Ben' });
  await openTab('Care');
  await expect(main).toContainText('My Ben');
  await expectAll('Evening pills', 'My Ben');
  await openTab('Settings');
  await page.getByRole('button', { name: 'Disconnect', exact: true }).click();
  await expect(main.getByRole('listitem')).toHaveText([/Margaret/]);
  await expect.poll(() => page.evaluate(() => localStorage.getItem('stores.routines') ?? '[]')).toBe('[]');
});

test('lists that take several pages to read are read to their end', async ({ newPerson, backend, allowErrors }) => {
  // The bare records below are completed by whoever reads them; only the backend may do so with these.
  allowErrors(/403 .*documents:commit/);
  test.slow();
  const { page, uid } = await newPerson({ role: 'senior' });
  const done = { status: 'executed', userAction: 'taken' };
  const reading = { seniorProfileId: uid, type: 'weight', unit: 'kg', isDeleted: false, status: 'N', note: '' };
  const records: [path: string, Fields][] = [['routines/pills', aSilentRoutine(uid, 'Morning pills')]];
  for (let age = 1; age <= 310; age++) records.push([`routineSchedules/${age}`, aSchedule(uid, -age, done)]);
  for (let age = 1; age <= 1000; age++) {
    const weight = age > 900 ? 170 : 70;
    records.push([`vitalReadings/${age}`, { ...reading, weight, measuredAt: minutesFromNow(-age) }]);
  }
  while (records.length) await Promise.all(records.splice(0, 100).map((one) => backend.documents.set(...one)));

  await page.goto('/app/senior/vitals/weight/');
  await expect(page.getByRole('region', { name: '7-Day Trend' })).toContainText(/Avg Weight\s*80\b/, {
    timeout: 45_000
  });
  await page.goto('/app/senior/routine/edit/medication/history/?routineId=pills');
  await expect(page.locator('article')).toHaveCount(310, { timeout: 45_000 });
});

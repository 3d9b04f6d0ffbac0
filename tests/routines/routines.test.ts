// Routines as people make and change them.
import type { Page } from '@playwright/test';
import { newRoutine } from '../../backend/seed.ts';
import { expect, linkPeople, overtaken, test } from '../fixtures.ts';
import { setLine } from '../helpers/lines.ts';
import { createAccount, manageSenior } from '../helpers/people.ts';
import { path, wide } from '../helpers/screen.ts';

const save = (page: Page) => page.getByRole('button', { name: 'Save', exact: true });
const unsavedChanges = (page: Page) => page.getByRole('alertdialog', { name: 'Unsaved Changes' });

const aHabit = (seniorId: string, own: object = {}) =>
  newRoutine(seniorId, new Date(), 0, {
    routineTypeCode: 'daily-habit',
    title: 'Feed the cat',
    habitCategory: 'custom',
    habitCustomName: 'Feed the cat',
    time: '09:00',
    ...own
  });

/** Opens the form by its short address, on a device that knows the routine from before. */
async function openForm(page: Page, id: string): Promise<void> {
  await page.goto('/app/dashboard/');
  await expect.poll(() => page.evaluate(() => localStorage['stores.routines'])).toContain(id);
  await page.goto(`/app/senior/routine/edit/daily-habit/?routineId=${id}`);
}

test.beforeEach(({ allowErrors }) => allowErrors(overtaken));

test('a caregiver far away adds medicines, and they are planned for the hour of the senior', async ({
  newPerson,
  backend
}) => {
  const [senior, caregiver] = [await newPerson({ role: 'senior' }), await newPerson({ role: 'caregiver' })];
  await linkPeople(backend, senior, caregiver);
  await backend.documents.set(
    `routines/${senior.uid}`,
    aHabit(senior.uid, { timezone: 'Asia/Tokyo', sortOrderValue: 3 })
  );
  // Those of the first versions have no time zone, and tell nothing of where she lives.
  for (const id of ['old', 'older']) {
    await backend.documents.set(`routines/${id}`, aHabit(senior.uid, { timezone: undefined, sortOrderValue: 4 }));
  }
  const { page } = caregiver;
  await manageSenior(page, backend, senior, caregiver);
  // Nothing of hers is known yet when the form opens.
  await page.addInitScript(() => localStorage.removeItem('stores.seniorZones'));
  await setLine(caregiver.context, 'slow');
  await page.goto('/app/senior/routine/add/medication/');
  const [hour] = /\d\d:/.exec(await page.getByRole('main').getByText('Tokyo time, now').innerText())!;
  await expect(page.getByRole('button', { name: `Time ${hour}` })).toBeVisible();
  await setLine(caregiver.context, 'good');

  await save(page).click();
  await expect(page.getByRole('alert').getByText('Please add at least one medication.')).toBeVisible();
  const dialog = page.getByRole('dialog', { name: 'Add medication' });
  for (const [name, strength] of [
    ['Aspirin', '100 mg'],
    ['Vitamin D', '']
  ] as const) {
    await page.getByRole('button', { name: '+ Add medication' }).click();
    await expect(dialog.getByRole('group', { name: 'Dose' })).toBeVisible();
    await dialog.getByLabel('Medication name').fill(`  ${name} `);
    await dialog.getByLabel('Strength (optional)').fill(strength);
    await page.keyboard.press('Enter');
    await expect(dialog).toHaveCount(0);
  }
  await expect(page.getByText(/^Aspirin 1 tablet, 100 mg, Vitamin D 1 tablet · \d\d:\d\d · Daily$/)).toBeVisible();
  await save(page).click();
  await expect.poll(() => path(page)).toBe('/app/senior/routine/');

  const [routine] = (await backend.documents.list('routines')).filter(({ title }) => title === 'Aspirin, Vitamin D');
  expect(routine).toMatchObject({
    seniorProfileId: senior.uid,
    createdByProfileId: caregiver.uid,
    createdByRole: 'caregiver',
    routineTypeCode: 'medication',
    timezone: 'Asia/Tokyo',
    sortOrderValue: 2,
    timesPerDay: 1,
    meds: [
      { name: 'Aspirin', type: 'tablet', amount: '1', dose: '100 mg' },
      { name: 'Vitamin D', type: 'tablet', amount: '1', dose: '' }
    ]
  });
  for (const { uid } of [senior, caregiver]) {
    await expect
      .poll(async () => (await backend.documents.get(`profiles/${uid}`))?.userEngagement)
      .toMatchObject({ milestones: { ROUT: { isCompleted: true } } });
  }

  await openForm(page, 'old');
  await page.getByLabel('Your own habit').fill('Feed the dog');
  await save(page).click();
  await expect.poll(() => path(page)).toBe('/app/senior/routine/');
  const changed = await backend.documents.get('routines/old');
  expect([changed!.title, changed!.timezone]).toEqual(['Feed the dog', undefined]);
});

test("a senior's first routine rings at the hour of her own device, whoever makes it", async ({
  newPerson,
  backend
}) => {
  const [senior, caregiver] = [await newPerson({ role: 'senior' }), await newPerson({ role: 'caregiver' })];
  await linkPeople(backend, senior, caregiver);
  const browser = await senior.context.newCDPSession(senior.page);
  await browser.send('Emulation.setTimezoneOverride', { timezoneId: 'Asia/Tokyo' });
  await senior.page.goto('/app/dashboard/');
  const { page } = caregiver;
  await manageSenior(page, backend, senior, caregiver);
  await expect
    .poll(() => page.evaluate(() => localStorage['stores.tvLink.linkedTvDevices'] ?? ''))
    .toContain('Asia/Tokyo');
  await page.goto('/app/senior/routine/add/daily-habit/');
  await save(page).click();
  await expect
    .poll(() => backend.documents.list('routines'))
    .toContainEqual(expect.objectContaining({ seniorProfileId: senior.uid, timezone: 'Asia/Tokyo' }));
});

test('a routine belongs to the senior whose form was opened, whatever another tab does meanwhile', async ({
  newPerson,
  backend
}) => {
  const { page, context, ...anna } = await newPerson({ role: 'caregiver' });
  const mum = await createAccount(backend, 'senior', { nickname: 'Margaret' });
  const dad = await createAccount(backend, 'senior', { nickname: 'Josef' });
  for (const senior of [mum, dad]) await linkPeople(backend, senior, anna);
  await manageSenior(page, backend, mum, anna);
  await page.goto('/app/senior/routine/add/daily-habit/');
  await expect(save(page)).toBeVisible();
  await manageSenior(await context.newPage(), backend, dad, anna);
  await expect(page.getByRole('banner')).toContainText('Josef');
  await save(page).click();
  await expect.poll(() => backend.documents.list('routines')).toMatchObject([{ seniorProfileId: mum.uid }]);
});

test('"Done" on a form without changes writes nothing', async ({ newPerson, backend }) => {
  const { page, uid } = await newPerson({ role: 'senior' });
  await backend.documents.set(`routines/${uid}`, aHabit(uid));
  await openForm(page, uid);
  await expect(save(page)).toBeDisabled();
  const { updatedAt } = (await backend.documents.get(`routines/${uid}`))!;
  await page.getByRole('button', { name: 'Done' }).click();
  await expect.poll(() => path(page)).toBe('/app/senior/routine/');
  expect(await backend.documents.get(`routines/${uid}`)).toMatchObject({ updatedAt });
});

test('a form with changes lets nobody go unasked, and leads on to where they were going', async ({
  newPerson,
  backend
}) => {
  const { page, uid } = await newPerson({ role: 'senior' });
  await page.setViewportSize(wide);
  await backend.documents.set(`routines/${uid}`, aHabit(uid, { timezone: 'Asia/Tokyo' }));
  await openForm(page, uid);
  await expect(save(page)).toBeDisabled();

  const name = page.getByLabel('Your own habit');
  await name.fill('');
  await page.getByRole('link', { name: 'Today' }).click();
  await unsavedChanges(page).getByRole('button', { name: 'Yes - Save' }).click();
  await expect(page.getByRole('alert').getByText('Please write a name for your custom habit.')).toBeVisible();
  await name.fill('Feed the dog');
  await save(page).click();
  await expect.poll(() => path(page)).toBe('/app/dashboard/');
  expect(await backend.documents.get(`routines/${uid}`)).toMatchObject({
    title: 'Feed the dog',
    time: '09:00',
    timezone: 'Asia/Tokyo'
  });

  await page.getByRole('link', { name: 'Routine' }).click();
  await page.getByRole('button', { name: /^Feed the dog/ }).click();
  await page.getByRole('button', { name: 'Edit' }).click();
  await name.fill('Feed the fish');
  await page.goBack();
  await unsavedChanges(page).getByRole('button', { name: 'No - Close' }).click();
  await expect.poll(() => path(page)).toBe('/app/senior/routine/');
  expect(await backend.documents.get(`routines/${uid}`)).toMatchObject({ title: 'Feed the dog' });
});

test('a save that hangs holds up nobody, and two presses save once', async ({ newPerson, backend }) => {
  const { page, uid } = await newPerson({ role: 'senior' });
  const own = async () =>
    (await backend.documents.list('routines')).filter(({ seniorProfileId }) => seniorProfileId === uid);
  const done = page.getByRole('button', { name: 'Done' });
  await page.goto('/app/senior/routine/add/daily-habit/');
  await page.getByRole('button', { name: 'Time to hydrate!' }).click();

  const held = Promise.withResolvers<void>();
  await page.route(/documents:commit/, async (route) => {
    if (route.request().postData()?.includes('/routines/')) await held.promise;
    await route.continue();
  });
  await save(page).click();
  await expect(page.getByText('Saving habit...')).toBeVisible();
  await expect(done).toBeDisabled();
  await page.getByRole('button', { name: 'Cancel' }).click();
  await expect.poll(() => path(page)).toBe('/app/senior/routine/');
  await page.getByRole('button', { name: /^Add/ }).first().click();
  await page
    .getByRole('dialog')
    .getByRole('button', { name: /Daily habit/ })
    .click();
  await expect(save(page)).toBeEnabled();
  await expect(done).toBeEnabled();
  held.resolve();
  await expect
    .poll(own)
    .toMatchObject([{ title: 'Hydration', details: 'Time to hydrate!', frequencyType: 'every-day' }]);
  await expect(page.getByText('Daily habit saved!')).toBeVisible();
  expect(path(page)).toBe('/app/senior/routine/add/daily-habit/');

  await page.evaluate(() => {
    document.dispatchEvent(new CustomEvent('header-done-click'));
    document.dispatchEvent(new CustomEvent('header-done-click'));
  });
  await expect.poll(() => path(page)).toBe('/app/senior/routine/');
  expect(await own()).toHaveLength(2);
});

test('nobody overwrites what changed elsewhere, and whatever fails leaves the form as it is', async ({
  newPerson,
  backend,
  allowErrors
}) => {
  allowErrors(/403 .*v1\/projects/, /Not now\./);
  const { page, uid } = await newPerson({ role: 'senior' });
  const title = '<img src=x onerror=alert(1)> & "Co"';
  await backend.documents.set(`routines/${uid}`, aHabit(uid, { title, habitCustomName: title }));
  await openForm(page, uid);
  const message = page.getByLabel('Message');
  await message.fill('Tuna');
  const refused = [
    {
      path: '/v1/projects',
      status: 403,
      body: { error: { code: 403, status: 'PERMISSION_DENIED', message: 'Not now.' } }
    }
  ];

  await backend.faults(refused);
  await save(page).click();
  await expect(page.getByText('Not now.')).toBeVisible();
  await page.getByRole('button', { name: 'More options' }).click();
  await page.getByRole('menuitem', { name: 'Delete' }).click();
  await expect(page.getByRole('alertdialog')).toContainText(`delete ${title}? This`);
  await page.getByRole('button', { name: 'Yes, Delete' }).click();
  await expect(page.getByText("Couldn't delete habit. Please try again.")).toBeVisible();
  await expect(message).toHaveValue('Tuna');
  await backend.faults([]);

  await backend.documents.update(`routines/${uid}`, { time: '10:00' });
  await save(page).click();
  await expect(page.getByText('This routine was changed on another device. Please open it again.')).toBeVisible();
  await expect(message).toHaveValue('Tuna');
  expect(await backend.documents.get(`routines/${uid}`)).toMatchObject({ time: '10:00', details: '' });

  await backend.documents.update(`routines/${uid}`, { isDeleted: true });
  await expect(message).toHaveCount(0);
  await page.clock.runFor(3000);
  await expect.poll(() => path(page)).toBe('/app/senior/routine/');
});

test('who deletes a routine on its own page is led to the list at once, unless they have moved on', async ({
  newPerson,
  backend
}) => {
  const { page, uid } = await newPerson({ role: 'senior' });
  await page.setViewportSize(wide);
  for (const id of ['cat', 'dog']) await backend.documents.set(`routines/${id}`, aHabit(uid));
  async function remove(): Promise<void> {
    await page.getByRole('button', { name: 'More options' }).click();
    await page.getByRole('menuitem', { name: 'Delete' }).click();
    await page.getByRole('button', { name: 'Yes, Delete' }).click();
  }
  const isDeleted = page.getByText('Habit deleted.');

  await openForm(page, 'dog');
  const held = Promise.withResolvers<void>();
  await page.route(/documents:commit/, (route) => held.promise.then(() => route.fallback()));
  await remove();
  await page.getByRole('link', { name: 'Today' }).click();
  await expect.poll(() => path(page)).toBe('/app/dashboard/');
  held.resolve();
  await expect(isDeleted).toBeVisible();
  await expect(isDeleted).toBeHidden();
  expect(path(page)).toBe('/app/dashboard/');

  await openForm(page, 'cat');
  await page.getByLabel('Message').fill('Tuna');
  await remove();
  await expect(isDeleted).toBeVisible();
  // The time never comes when whoever waits for the routine gives up.
  await page.clock.pauseAt(Date.now() + 1000);
  await expect.poll(() => path(page)).toBe('/app/senior/routine/');
});

// The profile's form: a record and its pictures change together, and always for the person that the form shows.
import { readFileSync, writeFileSync } from 'node:fs';
import type { Page } from '@playwright/test';
import { expectAtEase } from '../helpers/ease.ts';
import { expect, linkPeople, test } from '../fixtures.ts';
import { createAccount, manageSenior } from '../helpers/people.ts';
import { press } from '../helpers/screen.ts';

type Picture = { id: string; downloadUrl: string };

const aPicture = (name: string) => ({
  name,
  mimeType: 'image/png',
  buffer: readFileSync('static/images/android-chrome-192x192.png')
});
const nameField = (page: Page) => page.getByRole('textbox', { name: 'Name' });

async function inPhotoDrawer(page: Page, choose: (drawer: ReturnType<Page['locator']>) => Promise<void>) {
  await press(page, 'Change photo');
  const drawer = page.getByRole('dialog', { name: 'Choose photo' });
  await choose(drawer);
  await drawer.getByRole('button', { name: 'Done' }).click();
  await expect(drawer).toHaveCount(0);
}

test.slow();

test('two people change one profile, and a failed upload leaves nothing', async ({
  newPerson,
  backend,
  allowErrors
}) => {
  allowErrors(/500/);
  const { page, uid } = await newPerson({ role: 'senior' });
  const stored = async () => (await backend.documents.get(`profiles/${uid}`))!;
  const uploads: Picture[] = [];
  const countFiles = async () =>
    (await Promise.all(uploads.map(({ id }) => fetch(`${backend.url}/api/tovira/files/${id}`)))).filter(({ ok }) => ok)
      .length;
  page.on('response', async (response) => {
    if (response.url().endsWith('/upload-file') && response.ok()) uploads.push((await response.json()).data.media);
  });
  await page.goto('/app/settings/profile/edit/');
  await nameField(page).fill('Margaret');

  const letter = { name: 'letter.txt', mimeType: 'text/plain', buffer: Buffer.from('Dear Anna') };
  await inPhotoDrawer(page, (drawer) => drawer.locator('[type=file]').setInputFiles(letter));
  await expect(page.getByText('Invalid file type. Only JPG, PNG, and WebP images are accepted.')).toBeVisible();
  await inPhotoDrawer(page, (drawer) => drawer.locator('[type=file]').setInputFiles(aPicture('me.png')));
  const huge = { ...aPicture('huge.png'), buffer: Buffer.alloc(11 * 2 ** 20) };
  // From the disk: handing over so many bytes can take longer than the message stays.
  const files = [aPicture('front.png'), huge, aPicture('back.png')].map(({ name, buffer }) => {
    writeFileSync(test.info().outputPath(name), buffer);
    return test.info().outputPath(name);
  });
  await page.locator('[type=file]').setInputFiles(files);
  await expect(page.getByText('"huge.png": Too large (11.0MB). Max 10MB.')).toBeVisible();
  await page.locator('[type=file]').setInputFiles({ ...aPicture('letter.png'), buffer: letter.buffer });
  await expect(page.getByText(`"letter.png": This file can't be read as a picture.`)).toBeVisible();
  await expect(page.getByText('2 / 20')).toBeVisible();
  await backend.documents.update(`profiles/${uid}`, { allergies: 'Penicillin' });
  await expect(page.getByRole('textbox', { name: 'Allergies' })).toHaveValue('Penicillin');

  let count = 0;
  await page.route('**/upload-file', (route) => (++count === 3 ? route.fulfill({ status: 500 }) : route.continue()));
  await press(page, 'Save');
  await expect(page.getByText('Failed to upload one or more insurance card photos.')).toBeInViewport();
  await expect.poll(() => uploads.length).toBe(2);
  await expect.poll(countFiles).toBe(0);
  expect(await stored()).toMatchObject({ nickname: 'Anna', insuranceCardPhotos: [] });
  await expect(page.getByText('Saving your profile...')).toHaveCount(0);
  await expectAtEase(page);

  await press(page, 'Save');
  await expect(page.getByText('Profile updated successfully!')).toBeVisible();
  expect(await stored()).toMatchObject({
    nickname: 'Margaret',
    allergies: 'Penicillin',
    photoMedia: { fileName: 'me.png' },
    insuranceCardPhotos: [{ fileName: 'front.png' }, { fileName: 'back.png', sortOrderId: 1 }]
  });
  await expect(page.getByRole('button', { name: 'Save' })).toBeDisabled();
  await expect.poll(countFiles).toBe(3);

  await inPhotoDrawer(page, async (drawer) => {
    await drawer.getByRole('button', { name: 'Picture 2' }).click();
    await expectAtEase(page);
  });
  await page.getByRole('button', { name: 'Remove photo' }).first().click();
  await press(page, "Yes, I'm sure");
  await press(page, 'Done');
  await expect(page.getByText('Hello, Margaret')).toBeVisible();
  expect(await stored()).toMatchObject({
    photoMedia: { downloadUrl: expect.stringContaining('preset-two.png') },
    insuranceCardPhotos: [{ fileName: 'back.png', sortOrderId: 0 }]
  });
  await expect.poll(countFiles).toBe(1);
});

test('leaving with changes asks, and each answer does what it says', async ({ newPerson, backend }) => {
  const { page, uid } = await newPerson({ role: 'senior' });
  await page.goto('/app/settings/profile/edit/');
  const senior = page.getByRole('switch', { name: 'I am a Senior' });
  await senior.click();
  await press(page, 'Done');
  await expect(page.getByRole('alertdialog').or(page.getByRole('dialog'))).toContainText('we need to know your role');
  await page.keyboard.press('Escape');
  await press(page, 'Go back');
  await press(page, 'Yes - Save');
  await expect(page.getByText('Your profile was not saved.')).toBeVisible();
  await page.keyboard.press('Escape');
  await page.getByRole('alertdialog').getByRole('button', { name: 'Cancel' }).click();
  await expect(senior).not.toBeChecked();
  // Corrected and saved, the form leads nowhere.
  await senior.click();
  await page.getByRole('switch', { name: 'I am a Caregiver' }).click();
  await press(page, 'Save');
  await expect(page.getByText('Profile updated successfully!')).toBeVisible();
  await expect(page).toHaveURL(/profile\/edit/);
  await senior.click();
  await press(page, 'Go back');
  await press(page, 'No - Close');

  await page.getByRole('link', { name: /Hello, Anna/ }).click();
  await expect(senior).toBeChecked();
  await nameField(page).fill('Anna Maria');
  const pick = (name: string, buffer: Buffer) =>
    inPhotoDrawer(page, (drawer) => drawer.locator('[type=file]').setInputFiles({ ...aPicture(name), buffer }));
  await pick('letter.png', Buffer.from('Dear Anna'));
  await expect(page.getByText('Failed to process image. Please try a different file.')).toBeVisible();
  await pick('my.day.png', await page.screenshot());
  await press(page, 'Go back');
  await press(page, 'Yes - Save');
  await expect(page.getByText('Hello, Anna Maria')).toBeVisible();
  expect(await backend.documents.get(`profiles/${uid}`)).toMatchObject({
    nickname: 'Anna Maria',
    isSenior: true,
    photoMedia: { fileName: 'my.day.webp' }
  });
  // The upright picture was cut to a square.
  const photo = page.locator('main img[src*="/files/"]').first();
  for (const side of ['naturalWidth', 'naturalHeight']) await expect(photo).toHaveJSProperty(side, 390);
});

test('a form is saved to its senior, and never to the next one', async ({ newPerson, backend, allowErrors }) => {
  allowErrors(/no longer in the profile/);
  const anna = await newPerson({ role: 'caregiver' });
  const mum = await createAccount(backend, 'senior', { nickname: 'Margaret' });
  const dad = await createAccount(backend, 'senior', { nickname: 'Josef' });
  for (const senior of [mum, dad]) await linkPeople(backend, senior, anna);
  const { page } = anna;
  await manageSenior(page, backend, mum, anna);
  await page.goto('/app/settings/profile/edit/');
  await expect(nameField(page)).toHaveValue('Margaret');
  const allergies = page.getByRole('textbox', { name: 'Allergies' });
  await allergies.fill('Nuts');
  // Whoever manages her would choose their own role, and end her alarms.
  await expect(page.getByRole('switch', { name: /^I am a/ })).toHaveCount(0);
  await press(page, 'Save');
  await expect(page.getByText('Profile updated successfully!')).toBeVisible();
  await allergies.fill('Nuts, bees');

  const otherTab = await anna.context.newPage();
  await manageSenior(otherTab, backend, dad, anna);
  await expect(page.getByRole('banner')).toContainText('Josef');
  await expect(nameField(page)).toHaveValue('Margaret');
  await press(page, 'Save');
  await expect(
    page.getByText('Nothing was saved: you are no longer in the profile that this form shows.')
  ).toBeVisible();
  const people = await Promise.all([mum, dad, anna].map(({ uid }) => backend.documents.get(`profiles/${uid}`)));
  expect(people.map((person) => person!.allergies)).toEqual(['Nuts', '', '']);
  expect(people[0]).toMatchObject({ isSenior: true, isCaregiver: false });
});

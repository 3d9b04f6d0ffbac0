// Linking a TV by its code, and the list of the devices that ring for a senior.
import type { Page } from '@playwright/test';
import { defaultReminderPreferences } from '#stores/records/defaults.ts';
import type { Backend, Fields } from '../helpers/backend.ts';
import { filmCode, removeCamera, runningCameras } from '../helpers/camera.ts';
import { expectAtEase } from '../helpers/ease.ts';
import { expect, test } from '../fixtures.ts';
import { press, wide } from '../helpers/screen.ts';

const list = /connected-devices\/list\/$/;

const addTv = (backend: Pick<Backend, 'documents'>, id: string, fields: Fields) =>
  backend.documents.set(`devices/${id}`, {
    deviceId: id,
    deviceType: 'tv',
    deviceModel: 'Smart TV 43',
    deviceName: 'Living room',
    linkCodeGeneratedAt: new Date().toISOString(),
    lastActive: new Date().toISOString(),
    linkedSeniorProfileIds: [],
    linkedSeniors: {},
    ...fields
  });

async function choose(page: Page, device: string, action: string): Promise<void> {
  await page.getByRole('button', { name: `Options for ${device}` }).click();
  await page.getByRole('menuitem', { name: action }).click();
}

test.slow();

test('a TV is linked by a filmed and by a typed code, and every refusal has its answer', async ({
  newPerson,
  backend
}) => {
  const audioStartDelay = { ...defaultReminderPreferences.audioStartDelay, primary: '1m' };
  const profile = { reminderPreferences: { ...defaultReminderPreferences, audioStartDelay } };
  const { page, uid } = await newPerson({ role: 'senior', profile });
  const [filmed, typed, full, old] = [1, 2, 3, 4].map((digit) => `1234-5678-9012-000${digit}`) as [
    string,
    string,
    string,
    string
  ];
  await addTv(backend, 'filmed', { linkCode: filmed });
  await addTv(backend, 'typed', {
    linkCode: typed,
    deviceName: 'Bedroom',
    // Just young enough, and with one place left.
    linkCodeGeneratedAt: new Date(Date.now() - 71 * 3_600_000).toISOString(),
    linkedSeniorProfileIds: [...'bcdef']
  });
  await addTv(backend, 'full', { linkCode: full, linkedSeniorProfileIds: [...'abcdef'] });
  await addTv(backend, 'old', {
    linkCode: old,
    linkCodeGeneratedAt: new Date(Date.now() - 73 * 3_600_000).toISOString()
  });
  page.setDefaultTimeout(15_000);
  const code = page.getByRole('textbox', { name: 'Code from the TV' });

  await filmCode(page, filmed);
  await page.goto('/app/settings/');
  await page.getByRole('link', { name: /^Connected Devices/ }).click();
  await expect(page.getByText('Did you know?')).toBeVisible();
  await expectAtEase(page);
  await page.getByRole('link', { name: 'Scan TV QR code' }).click();
  await expect(code).toHaveValue(filmed);
  await expectAtEase(page);
  await press(page, 'Link TV');
  await expect(page).toHaveURL(list);
  await press(page, 'Continue');
  await expect(page.getByRole('heading', { name: 'Living room' })).toBeVisible();
  expect(await runningCameras(page)).toBe(0);
  expect(await backend.documents.get('devices/filmed')).toMatchObject({
    linkedSeniors: { [uid]: { devicePriority: 'primary', audioDelay: '1m', isActive: true, linkedViaCode: filmed } }
  });
  await expect(page.getByText('Success!')).toHaveCount(0);
  await page.goBack();
  await expect(page.getByText('Hello, Anna')).toBeVisible();

  await page.getByRole('link', { name: /^Connected Devices/ }).click();
  await expect(page).toHaveURL(list);
  await page.setViewportSize(wide);
  await removeCamera(page);
  await page.getByRole('link', { name: 'Add a device' }).press('Enter'); // The last toast may still lie over it.
  await press(page, 'Open camera');
  await expect(page.getByText('Camera not available or permission denied.')).toBeVisible();
  for (const [refused, answer] of [
    [filmed, 'Already Linked'],
    [full, 'TV Is Full']
  ] as const) {
    await code.fill(refused);
    await press(page, 'Link TV');
    await expect(page.getByText(answer)).toBeVisible();
    await page.keyboard.press('Escape');
    await expect(page.getByText(answer)).toHaveCount(0);
  }
  const invalid = page.getByRole('alert').filter({ hasText: 'Invalid Code' });
  for (const refused of ['1234-5678-9012-0009', old]) {
    await code.fill(refused);
    await press(page, 'Link TV');
    await expect(invalid).toContainText(refused);
  }
  await expectAtEase(page);
  await code.fill(typed.replaceAll('-', ''));
  await expect(invalid).toHaveCount(0);
  await press(page, 'Link TV');
  await press(page, 'Continue');
  await expect(page.getByRole('heading', { name: 'Bedroom' })).toBeVisible();
});

test('a card follows its alarm, and the last master stays', async ({ newPerson, backend }) => {
  test.slow();
  const { page, uid } = await newPerson({ role: 'senior' });
  await page.goto('/app/settings/connected-devices/list/');
  page.setDefaultTimeout(15_000);
  const card = page.getByRole('listitem').filter({ hasText: 'Web Browser' });
  const cell = (label: string) => card.locator(`dt:text-is("${label}") + dd`);
  await expect(cell('Display alert')).toHaveText('No');
  await expect(card).toContainText('Online');

  const name = '<i>Desk</i>';
  await choose(page, 'My', 'Edit');
  await page.getByRole('textbox', { name: 'Name your device' }).fill(` ${name} `);
  const [own] = await backend.documents.list('devices');
  const entry = (own!.linkedSeniors as Record<string, Fields>)[uid];
  await backend.documents.update(`devices/${own!.id}`, {
    linkedSeniors: { [uid]: { ...entry, soundNotifications: false } }
  });
  await expect(page.getByRole('switch', { name: 'Sound Notifications' })).not.toBeChecked();
  await expectAtEase(page);
  await press(page, 'Save');
  await expect(page).toHaveURL(list);
  expect(await backend.documents.get(`devices/${own!.id}`)).toMatchObject({
    linkedSeniors: { [uid]: { deviceName: name, soundNotifications: false } }
  });
  await page.reload();
  await expect(card.getByRole('heading')).toHaveText(name);

  const now = new Date().toISOString();
  await backend.documents.set('routines/pill', {
    seniorProfileId: uid,
    routineTypeCode: 'medication',
    title: 'Ramipril',
    time: new Date(Date.now() + 6 * 3_600_000).toISOString().slice(11, 16),
    timezone: 'UTC',
    frequencyType: 'every-day',
    isActive: true,
    isDeleted: false,
    meds: [{ id: '1', name: 'Ramipril', type: 'tablet', dose: '5 mg', amount: '1' }],
    createdAt: now,
    updatedAt: now
  });
  await expect(cell('Service status')).toHaveText('Waiting');
  const [next] = await backend.documents.list('routineSchedules');
  const care = { startedAt: null, isTold: false, nextStepAt: now };
  await backend.documents.update(`routineSchedules/${next!.id}`, { scheduledTime: now, care });
  await expect(cell('Service status')).toHaveText('Ringing');
  await page.getByRole('alertdialog').getByRole('button', { name: 'I TOOK THEM' }).click();
  await expect(cell('Last user action')).toHaveText(/Now|ago/);
  await expect(cell('Service status')).toHaveText('Waiting');
  await expect(page.getByRole('alertdialog')).toHaveCount(0);
  await expectAtEase(page);

  await choose(page, name, 'Identify this device');
  await expect(page.getByRole('dialog', { name: 'This device' })).toContainText(name);
  await press(page, 'OK');
  await choose(page, name, 'Delete');
  await expect(page.getByRole('alertdialog', { name: 'Master Device Required' })).toBeVisible();
  await press(page, 'OK');

  const linked = (deviceName: string, devicePriority: string) => ({
    linkedSeniorProfileIds: [uid],
    linkedSeniors: { [uid]: { deviceName, devicePriority } }
  });
  await addTv(backend, 'tv', linked('Kitchen', 'primary'));
  await addTv(backend, 'phone', { ...linked('Phone', 'master'), deviceType: 'mobile' });
  await choose(page, 'Kitchen', 'Delete');
  await press(page, 'Yes, Delete');
  await press(page, 'Yes, Delete Permanently');
  await expect(page.getByRole('heading', { name: 'Kitchen' })).toHaveCount(0);

  // The other master gives up its place while the removal is on its way.
  const setPhone = (priority: string) => backend.documents.update('devices/phone', linked('Phone', priority));
  await page.route(/documents:commit/, async (route) => {
    if (route.request().postData()?.includes('removeAllFromArray')) await setPhone('backup');
    await route.fallback();
  });
  await choose(page, name, 'Delete');
  await press(page, 'Yes, Delete');
  await expect(page.getByRole('alertdialog', { name: 'Master Device Required' })).toBeVisible();
  await press(page, 'OK');
  await expect(page.getByText('Backup Device')).toBeVisible();
  await page.unroute(/documents:commit/);
  await setPhone('master');
  await expect(page.getByText('Master Device', { exact: true })).toHaveCount(2);

  await choose(page, name, 'Delete');
  await expect(page.getByRole('alertdialog', { name: 'Delete Master Device' })).toContainText(`delete ${name}?`);
  await press(page, 'Yes, Delete');
  await expect(page).toHaveURL('/');
  const remaining = (await backend.documents.list('devices')).filter(
    ({ linkedSeniorProfileIds: ids }) => (ids as string[]).length
  );
  expect(remaining.map(({ id }) => id)).toEqual(['phone']);
});

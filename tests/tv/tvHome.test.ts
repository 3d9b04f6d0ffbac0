/*
 * Runs the TV app against a backend that the tests write to directly, and checks the screen, the
 * calls to the device and the TV's own record. The helpers create an account per nickname, enter
 * the ids in that record and file readings under them. The record appears only once the TV has
 * registered itself, so a page has to be opened before seniors are linked. Network failures and
 * leaps in time are staged by hand, which is why many checks poll or move the page's clock.
 */
import type { Page } from '@playwright/test';
import { newRoutine } from '../../backend/seed.ts';
import type { Backend, Fields } from '../helpers/backend.ts';
import { expectAccessible } from '../helpers/ease.ts';
import { expect, overtaken, test } from '../fixtures.ts';
import { cutOff, setLine } from '../helpers/lines.ts';
import { callsOf } from '../helpers/native.ts';
import { createAccount } from '../helpers/people.ts';
import { awaitTv, control, expectNoDeadEnds, openTv, press } from '../helpers/tv.ts';

const card = (page: Page, name: string) => page.getByRole('article', { name });

/**
 * Waits until a TV has registered itself, then reads the list again to return the record as it is
 * now. With several TVs it would return the first one listed.
 */
async function findTv(backend: Backend) {
  const find = async () => (await backend.documents.list('devices')).find(({ deviceType }) => deviceType === 'tv');
  await expect.poll(find).toBeDefined();
  return (await find())!;
}

/**
 * The accounts are created one after another, so the ids have the order of the nicknames, and the
 * sidebar numbers its seniors in the same order. The update sets the whole list of linked seniors
 * and adds nothing to an earlier one.
 */
async function linkSeniors(backend: Backend, ...nicknames: string[]) {
  const ids: string[] = [];
  for (const nickname of nicknames) ids.push((await createAccount(backend, 'senior', { nickname })).uid);
  const path = `devices/${(await findTv(backend)).id}`;
  await backend.documents.update(path, { linkedSeniorProfileIds: ids });
  return { ids, path };
}

/**
 * Counts back from the test's own clock, not the page's: 7 days are 7 × 86,400,000 = 604,800,000
 * ms. The given fields come last, so they may replace a default.
 */
function measure(backend: Backend, seniorProfileId: string, fields: Fields, daysAgo = 0) {
  const measuredAt = new Date(Date.now() - daysAgo * 86_400_000).toISOString();
  const reading = { seniorProfileId, recordedByProfileId: seniorProfileId, isDeleted: false, measuredAt, ...fields };
  return backend.documents.set(`vitalReadings/${crypto.randomUUID()}`, reading);
}

// Outside a test this applies to the whole file and triples the time each test may take.
test.slow();
// A TV may read readings, but not complete the short ones of these tests.
test.beforeEach(({ allowErrors }) => allowErrors(overtaken));

test('a new TV leads through its wizard to a code, and from there to live readings', async ({ device, backend }) => {
  const page = await openTv(await device('tv'), '/', { hasWizard: true });
  await expect(page.locator('html')).toHaveAttribute('data-theme', 'dark');
  await expect(page.getByRole('button', { name: 'English (EN)', exact: true })).toBeFocused();
  await press(page, 'Enter');
  await expect(control(page, 'button-continue')).toBeFocused();
  await press(page, 'Enter');

  await expect(control(page, 'permission-install-packages')).toBeFocused();
  await expect(control(page, 'button-continue')).toBeDisabled();
  // Two steps down end at the Skip button, which has the focus again once the caution is
  // dismissed. Going back there must not skip anything, so the wizard can still be finished
  // properly.
  await press(page, 'ArrowDown', 'ArrowDown', 'Enter');
  await expect(page.getByRole('alertdialog', { name: 'Caution' })).toBeVisible();
  await press(page, 'Backspace');
  await expect(control(page, 'button-skip')).toBeFocused();
  await press(page, 'ArrowUp', 'Enter');
  await expect(control(page, 'permission-system-alert-window')).toBeFocused();
  await press(page, 'Enter');
  await expect(control(page, 'button-continue')).toBeFocused();
  await press(page, 'Enter');
  await expect(page.getByRole('button', { name: 'Finish' })).toBeFocused();
  await press(page, 'Enter');

  await expect(control(page, 'button-get-started')).toBeFocused();
  await expectAccessible(page, 'body');
  await press(page, 'Enter');
  await expect(control(page, 'qr-code-frame')).toBeFocused();
  const tv = await findTv(backend);
  const code = tv.linkCode as string;
  // The character at index 9 is replaced by a gap: 1234-5678-9012 would be shown as "1234-5678
  // 9012".
  await expect(control(page, 'qr-code-frame')).toContainText(`${code.slice(0, 9)} ${code.slice(10)}`);
  await expect.poll(async () => (await findTv(backend)).fcmToken).toBeTruthy();
  // Matching against a list also checks its length, so the device must have been told of the TV
  // mode exactly once.
  expect(await callsOf(page, 'setTvMode')).toMatchObject([
    { isTv: true, respondUrl: expect.stringContaining('/tvRespond') }
  ]);
  await expect.poll(() => callsOf(page, 'setNativeIdentity')).toMatchObject([{ deviceId: tv.id }]);

  const { ids } = await linkSeniors(backend, 'Margaret');
  await expect(page.getByRole('button', { name: /Got it/ })).toBeFocused();
  await press(page, 'Enter');
  await expect(page.getByRole('banner')).toContainText('Margaret');
  await expect(page.getByText('No Health Data Yet')).toBeVisible();
  await expect(control(page, 'senior-item-0')).toBeFocused();
  // The pulse of 70 belongs to a blood pressure reading, so the heart rate card goes on saying
  // that it has no data.
  await measure(backend, ids[0]!, { type: 'blood-pressure-pulse', systolic: 118, diastolic: 110, pulse: 70 });
  await expect(card(page, 'Blood Pressure')).toContainText(/118\s*\/\s*110\s*mmhg\s*High/);
  await expect(card(page, 'Heart Rate')).toContainText('No data');
  await expectAccessible(page, 'body');

  // A fresh start must lead straight to the readings: neither the wizard nor the notice about the
  // new link may come back.
  await page.goto('/tv/');
  await expect(card(page, 'Blood Pressure')).toBeVisible();
  await expect(page.getByRole('alertdialog')).toBeHidden();
});

test('a senior who is linked during the first steps is on screen right after them', async ({ device, backend }) => {
  const page = await openTv(await device('tv'), '/tv/', { hasWizard: true });
  await linkSeniors(backend, 'Margaret');
  // The link has to be stored on the TV while the wizard is still open. Otherwise the senior might
  // arrive only after the first steps, which is a different case.
  await expect.poll(() => page.evaluate(() => localStorage['stores.tvDevice.linkedSeniors'])).toContain('Margaret');
  // As if they had ended in another window.
  await page.evaluate(() => {
    // Browsers send a storage event only to the other windows, so it is dispatched by hand here.
    // The value in localStorage itself is not changed.
    const key = 'tovira-tv.StartWizard.isStartWizardFinished';
    dispatchEvent(new StorageEvent('storage', { key, newValue: 'true', storageArea: localStorage }));
  });
  await expect(page.getByRole('banner')).toContainText('Margaret');
  await control(page, 'sidebar-item-add-senior').click();
  await expect(control(page, 'button-get-started')).toBeFocused();
});

test('a TV outlasts a late network and a night, and drops who was unlinked while it was off', async ({
  device,
  backend,
  allowErrors
}) => {
  // A heartbeat may be on its way to the record that is deleted.
  allowErrors(/Anonymous auth failed/, /503/, /ClientError/, /404 .*documents:commit/);
  const page = await device('tv');
  // Only the first sign-up fails; the next attempt reaches the backend again.
  await page.route('**/accounts:signUp*', (route) => route.fulfill({ status: 503 }), { times: 1 });
  // The wait for the message begins before the app is opened, so the message can't be missed. The
  // opening is not awaited yet, because it can finish only after the clock has been moved on to
  // the next attempt.
  const failure = page.waitForEvent('console', (message) => message.text().includes('Anonymous auth failed'));
  const starting = openTv(page);
  await failure;
  await page.clock.fastForward(30_000);
  await starting;

  const { ids, path } = await linkSeniors(backend, 'Margaret', 'Josef');
  await expect(control(page, 'sidebar-senior-1')).toContainText('Josef');
  const { linkCode } = await findTv(backend);
  // Seven days old, this reading is still shown. One day later, after the clock has been advanced,
  // it is too old and the page says that there is no data.
  await measure(backend, ids[0]!, { type: 'heart-rate-pulse', heartRate: 68 }, 7);

  // The app's own files lie on the device.
  await cutOff(page, /documents|Listen|accounts:|token|\/api\//);
  await page.reload();
  await awaitTv(page);
  await expect(page.getByRole('banner')).toContainText('Margaret');
  await expect(control(page, 'sidebar-senior-1')).toContainText('Josef');
  await page.unrouteAll();
  await setLine(page.context(), 'off');
  await setLine(page.context(), 'good');
  await expect(card(page, 'Heart Rate')).toContainText('68');

  await backend.advanceClock(24 * 60);
  await expect(page.getByText('No Health Data Yet')).toBeVisible();
  // A heartbeat that lies more than an hour ahead of the test's clock must have been written after
  // the leap, so the TV is still reporting.
  await expect
    .poll(async () => Date.parse((await findTv(backend)).lastActive as string))
    .toBeGreaterThan(Date.now() + 3_600_000);
  expect((await findTv(backend)).linkCode).toBe(linkCode);

  // Whoever closes the account leaves the screen, and comes back with it.
  await backend.documents.update(`profiles/${ids[0]}`, { isDeleted: true });
  await expect(page.getByRole('banner')).toContainText('Josef');
  await backend.documents.update(`profiles/${ids[0]}`, { isDeleted: false });
  await expect(control(page, 'sidebar-senior-0')).toContainText('Margaret');

  // Opening a plain image ends the app but keeps its storage. The unlinking thus happens
  // unnoticed, and the next start has to drop a senior whom the TV still remembers.
  await page.goto('/favicon.svg');
  await backend.documents.update(path, { linkedSeniorProfileIds: [ids[1]] });
  await page.goto('/tv/');
  await expect(control(page, 'sidebar-senior-0')).toContainText('Josef');
  await expect(page.getByText('Margaret')).toBeHidden();

  // Without its record the TV has no links left. It must clear the screen and register again, with
  // a code and a token.
  await backend.documents.delete(path);
  await expect(page.getByText('Josef')).toHaveCount(0);
  await expect
    .poll(() => findTv(backend))
    .toMatchObject({ linkCode: expect.any(String), fcmToken: expect.any(String) });

  // As when the token is written in the very moment of the deletion.
  await backend.documents.set(path, { fcmToken: 'token' });
  // The fields set above contain no deviceType, which findTv looks for, so it returns once the TV
  // has completed the record.
  expect(await findTv(backend)).toMatchObject({ linkCode: expect.any(String) });
});

test('on a silent line a TV starts and says what it lacks, and an outage costs it neither seniors nor answers', async ({
  device,
  backend,
  allowErrors
}) => {
  allowErrors(/status of (429|503)/, /ClientError/);
  const page = await openTv(await device('tv'));
  const { ids } = await linkSeniors(backend, 'Margaret');
  const seniorProfileId = ids[0]!;
  await measure(backend, seniorProfileId, { type: 'heart-rate-pulse', heartRate: 68 });
  await expect(control(page, 'sidebar-senior-0')).toContainText('Margaret');

  // The identity service gives up after 30 seconds at the earliest.
  await setLine(page.context(), 'silent');
  // Waiting and reloading start together, as the request may be sent before the reload has ended.
  await Promise.all([page.waitForRequest(/accounts:lookup/), page.reload()]);
  // The 25 seconds are deliberately below the 30 after which the identity service gives up: the
  // app has to start without waiting for its answer.
  await expect.poll(() => callsOf(page, 'getFirestoreQueue'), { timeout: 25_000 }).not.toHaveLength(0);
  await expect(page.getByRole('img', { name: 'Loading' }).or(page.getByText("couldn't be loaded"))).toBeVisible();
  await page.clock.fastForward(10_000);
  await expect(page.getByText("couldn't be loaded")).toBeVisible();

  await page.goto('/favicon.svg');
  await setLine(page.context(), 'good');
  // Only the account lookup fails now, while the documents can be reached. A failed lookup must
  // not be taken for a sign-out, which would cost the TV its seniors.
  await page.route(/accounts:lookup/, (route) => route.fulfill({ status: 503, json: { error: { message: 'DOWN' } } }));
  await page.goto('/tv/');
  await expect(card(page, 'Heart Rate')).toContainText('68');

  // Paused, so that care makes no occurrences of its own.
  const routine = newRoutine(seniorProfileId, new Date(), 0, {
    routineTypeCode: 'medication',
    title: 'Pill',
    time: '08:00'
  });
  await backend.documents.set('routines/pills', { ...routine, isActive: false });
  const dose = { routineId: 'pills', seniorProfileId, scheduledTime: new Date().toISOString(), status: 'upcoming' };
  await backend.documents.set('routineSchedules/dose', {
    ...dose,
    userAction: 'none',
    snoozeCount: 0,
    deviceDetails: {},
    isDeleted: false
  });
  // The first attempt to deliver the answer is refused, later ones get through. The answer must
  // therefore stay queued after a refusal.
  await page.route('**/tvRespondToSchedule', (route) => route.fulfill({ status: 429 }), { times: 1 });
  await page.evaluate(() => window.device.queueAnswer({ routineId: 'pills', scheduleId: 'dose', userAction: 'taken' }));
  await expect(async () => {
    // Each attempt moves the page a minute ahead, so that a waiting retry becomes due without a
    // real wait.
    await page.clock.fastForward(60_000);
    expect(await backend.documents.get('routineSchedules/dose')).toMatchObject({ userAction: 'taken' });
  }).toPass({ timeout: 30_000 });
});

test('a TV whose clock is five days ahead keeps its code and its idle time, also when the clock is set right', async ({
  device,
  allowErrors
}) => {
  allowErrors(/Could not reach Cloud Firestore backend/); // A connection may take the leap for a dead network.
  const page = await device('tv');
  // Runs before the page's own scripts, so the app finds these settings at its first start. The
  // timer counts minutes: below, the screensaver is still hidden after two spans of 61 seconds and
  // visible after the third, at 183.
  await page.addInitScript(() => {
    localStorage['stores.screensaver.isScreenProtectionEnabled'] = true;
    localStorage['stores.screensaver.screenProtectionTimer'] = 3;
  });
  const now = new Date();
  await page.clock.setSystemTime(now.getTime() + 5 * 86_400_000);
  await openTv(page, '/tv/link-account/');
  const code = control(page, 'qr-code-frame');
  await expect(code).toContainText(/\d{4}-\d{4}/);
  const text = await code.innerText();
  await page.clock.runFor(61_000);
  // The text was read with innerText, which keeps line breaks as rendered, so it has to be
  // compared in the same way.
  await expect(code).toHaveText(text, { useInnerText: true });

  // The clock falls back by five days. The code is replaced within the next 61 seconds, but the
  // idle time already counted must neither be lost nor jump ahead.
  await page.clock.setSystemTime(now);
  await page.clock.runFor(61_000);
  await expect(code).not.toHaveText(text, { useInnerText: true });
  const screensaver = page.getByRole('region', { name: 'Screensaver' });
  await expect(screensaver).toBeHidden();
  await page.clock.runFor(61_000);
  await expect(screensaver).toBeVisible();
});

test('no arrow and no Back leads to a dead end', async ({ device, backend }) => {
  const page = await openTv(await device('tv'), '/tv/link-account/');
  await expectNoDeadEnds(page);
  await control(page, 'qr-code-frame').focus();
  await press(page, 'Backspace');
  await expect(control(page, 'button-get-started')).toBeFocused();

  await press(page, 'ArrowUp');
  await control(page, 'language-select-trigger').focus();
  await press(page, 'Enter');
  await expect(control(page, 'select-language-option-0')).toBeFocused();
  // Back goes one level at a time: from the open list to its button, to the sidebar, to the page's
  // main button, and only from there to the background. The count is zero before that last step
  // and one after it.
  await press(page, 'Backspace');
  await expect(control(page, 'language-select-trigger')).toBeFocused();
  await press(page, 'Backspace');
  await expect(control(page, 'sidebar-item-add-senior')).toBeFocused();
  await press(page, 'Backspace');
  await expect(control(page, 'button-get-started')).toBeFocused();
  expect(await callsOf(page, 'sendToBackground')).toHaveLength(0);
  await press(page, 'Backspace');
  await expect.poll(() => callsOf(page, 'sendToBackground')).toHaveLength(1);

  await linkSeniors(backend, 'Ann', 'Ben', 'Cleo', 'Dora', 'Emil', 'Rosemarie-Luise');
  // Places are counted from 0, so this is the sixth senior. With six linked, the entry for adding
  // another is gone.
  await expect(control(page, 'sidebar-senior-5')).toBeVisible();
  await expect(control(page, 'sidebar-item-add-senior')).toBeHidden();
  // The first one's page opens by itself, and takes the focus.
  await expect(control(page, 'senior-item-0')).toBeFocused();
  await control(page, 'sidebar-senior-0').focus();
  await press(page, 'ArrowDown');
  await press(page, 'Enter');
  await expect(page.getByRole('banner')).toContainText('Ben');
  await expect(control(page, 'senior-item-0')).toBeFocused();
  await expectNoDeadEnds(page);
});

test('the top bar switches inputs, and "Reset All" forgets the settings but not the seniors', async ({
  device,
  backend,
  allowErrors
}) => {
  allowErrors(/No <b>signal/);
  const page = await device('tv');
  // Init scripts run at each load, so this setting is there again after the reset. The theme has
  // to show whether the settings were forgotten.
  await page.addInitScript(() => localStorage.setItem('stores.customization.displayInputSources', 'true'));
  await openTv(page, '/tv/options/general/');
  const { path } = await linkSeniors(backend, 'Margaret');
  await expect(control(page, 'sidebar-senior-0')).toContainText('Margaret');
  await control(page, 'button-inputs').focus();
  await press(page, 'Enter');
  await expect(page.getByRole('button', { name: 'HDMI 1' })).toBeFocused();
  // The message contains markup on purpose. Finding the tags themselves in the dialog's text
  // proves that they are shown as characters and not turned into bold type.
  await page.evaluate(() => window.device.reject('Essentials.launchInput', 'No <b>signal</b>'));
  await press(page, 'ArrowRight', 'Enter');
  await expect(page.getByRole('alertdialog')).toContainText('No <b>signal</b>');
  await expect(page.getByRole('button', { name: /^Close \(\d+\)/ })).toBeFocused();
  await press(page, 'Backspace');
  await expect(control(page, 'button-inputs')).toBeFocused();
  expect(await callsOf(page, 'launchInput')).toEqual([{ id: 'hdmi2' }]);
  await control(page, 'header-popover-trigger').focus();
  await press(page, 'Enter');
  await expect(control(page, 'button-learn-more')).toBeFocused();
  await press(page, 'ArrowRight');
  await expect(control(page, 'header-popover-trigger')).toBeFocused();
  await press(page, 'ArrowRight', 'Enter');
  await expect(page.locator('html')).toHaveAttribute('data-theme', 'light');
  await press(page, 'ArrowLeft', 'Enter');
  await expect(control(page, 'button-learn-more')).toBeFocused();
  await control(page, 'button-reset-all').focus();
  await press(page, 'Enter');
  await expect(page.getByRole('button', { name: 'No, cancel' })).toBeFocused();
  // Set up before the key press, because the reload follows from it and could otherwise be over
  // before anyone waits.
  const reload = page.waitForEvent('load');
  await press(page, 'ArrowRight', 'Enter');
  await reload;
  await awaitTv(page);
  await expect(page.locator('html')).toHaveAttribute('data-theme', 'dark');
  await expect(control(page, 'sidebar-senior-0')).toContainText('Margaret');
  // The list must hold exactly the record from before. A TV that had forgotten its identity would
  // have added a second one.
  expect((await backend.documents.list('devices')).map(({ id }) => `devices/${id}`)).toEqual([path]);

  // How old its code is, the TV doesn't know any more.
  const findCode = async () => (await backend.documents.get(path))!.linkCode;
  const oldCode = await findCode();
  await control(page, 'sidebar-item-add-senior').click();
  await control(page, 'button-get-started').click();
  await expect.poll(findCode).not.toBe(oldCode);
});

test('a phone loads nothing of the TV', async ({ newPerson }) => {
  const { page } = await newPerson({ role: 'senior', device: 'phone' });
  const files: Promise<string>[] = [];
  // Listens before the page is opened, so that early files are included. A body that can't be read
  // counts as empty and doesn't break the test.
  page.on('response', (response) => /\.(js|css)$/.test(response.url()) && files.push(response.text().catch(() => '')));
  await page.goto('/');
  // The ring belongs to the phone as well, so its class is not among the marks searched for below.
  // Waiting for it gives the page time to load what it needs.
  await expect(page.locator('.tv-focus-ring')).toBeAttached();
  expect(
    (await Promise.all(files)).filter((text) => /stores\.customization|--tv-figure|qr-code-frame/.test(text))
  ).toEqual([]);
});

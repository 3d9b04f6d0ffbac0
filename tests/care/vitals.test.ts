// Readings: recording, looking through and correcting them, also for somebody else and on a bad line.
import type { Page } from '@playwright/test';
import type { Backend, Fields } from '../helpers/backend.ts';
import { expectAccessible, expectAtEase } from '../helpers/ease.ts';
import { expect, linkPeople, test } from '../fixtures.ts';
import { cutOff, setLine } from '../helpers/lines.ts';
import { manageSenior } from '../helpers/people.ts';
import { expectStarted, wheel, wide } from '../helpers/screen.ts';
import { finger } from '../helpers/touch.ts';

const vitals = '/app/senior/vitals/';
const button = (page: Page, name: string | RegExp) => page.getByRole('button', { name, exact: true }).last();
const rows = (page: Page) => page.getByRole('table', { name: 'Readings' }).locator('tbody tr:has(th)');
const latest = (page: Page) => page.getByRole('region', { name: 'Latest Reading' });

function daysAgo(days: number, hour = 0): string {
  const date = new Date();
  return new Date(date.getFullYear(), date.getMonth(), date.getDate() - days, hour).toISOString();
}

const addReading = (backend: Backend, uid: string, id: string, fields: Fields) =>
  backend.documents.set(`vitalReadings/${id}`, {
    seniorProfileId: uid,
    recordedByProfileId: uid,
    recordedByRole: 'senior',
    measuredAt: daysAgo(0),
    isDeleted: false,
    status: 'N',
    note: '',
    ...fields
  });

async function choose(page: Page, row: number, action: 'Edit' | 'Delete'): Promise<void> {
  await rows(page).nth(row).getByRole('button').click();
  await page.getByRole('menuitem', { name: action }).click();
}

test('a first reading is set by finger, arrow, mouse and keys, at the time it is taken', async ({
  newPerson,
  backend
}) => {
  test.slow();
  const { page, uid } = await newPerson({ role: 'senior' });
  await page.goto(vitals);
  await expect(page.getByRole('heading', { name: /Your numbers/ })).toBeVisible();
  await expectAtEase(page);
  await button(page, 'Add your first reading').click();
  await button(page, /^Blood Pressure & Pulse/).click();
  await expect(page.getByRole('dialog')).toHaveCount(1);
  await expectAtEase(page);

  await button(page, 'Decrease Pulse').click();
  await wheel(page, 'Pulse').press('PageUp');
  await wheel(page, 'Pulse').hover();
  await page.mouse.wheel(0, -120);
  await expect(wheel(page, 'Pulse')).toHaveAttribute('aria-valuenow', '68');
  const touch = await finger(page);
  await touch.swipe(wheel(page, 'Systolic'), -120);
  await expect(wheel(page, 'Systolic')).toHaveAttribute('aria-valuenow', '122');
  await touch.tap(wheel(page, 'Diastolic'), -54);
  await button(page, 'Cancel').click();
  await button(page, /^Blood pressure & pulse/).click();
  await button(page, 'Done').click();
  await expect(page.getByText('Blood pressure reading saved!')).toBeVisible();
  await expect(page.getByRole('link', { name: /Blood Pressure/ })).toContainText('122/79 mmHg (68 bpm)');
  expect(await backend.documents.list('vitalReadings')).toMatchObject([
    { seniorProfileId: uid, recordedByRole: 'senior', systolic: 122, diastolic: 79, pulse: 68 }
  ]);
  await expect
    .poll(() => backend.documents.list('activityEvents'))
    .toMatchObject([{ type: 'vital_recorded', subtitle: 'systolic: 122, diastolic: 79, pulse: 68' }]);
  await expect(page.getByText('Blood pressure reading saved!')).toBeHidden();
  await button(page, '+ More measurements').click();
  await expectAtEase(page);

  // The page has been open since yesterday.
  await backend.documents.update(`profiles/${uid}`, { appearance: { wheelSelectionStyle: 'tap-only' } });
  await backend.request('POST', '/__local/clock', { advanceMinutes: 24 * 60 });
  await page.clock.setSystemTime(new Date(daysAgo(-1, 11)));
  await button(page, /^Blood Sugar.*No readings yet/).click();
  await expect(wheel(page, 'Glucose').locator('.rows')).toHaveCSS('overflow-y', 'hidden');
  await touch.swipe(wheel(page, 'Glucose'), -120);
  await touch.tap(wheel(page, 'Glucose'), 54);
  await button(page, 'Done').click();
  await expect(page.getByText('Blood sugar reading saved!')).toBeVisible();
  const sugar = (await backend.documents.list('vitalReadings')).find(({ glucose }) => glucose);
  expect(sugar).toMatchObject({ glucose: 101, mealContext: 'pre-meal' });
  expect(new Date(sugar!.measuredAt as string).getDate()).toBe(new Date(daysAgo(-1)).getDate());
});

test('a correction changes only what was turned, and asks before it is lost', async ({ newPerson, backend }) => {
  const { page, uid } = await newPerson({ role: 'senior' });
  await addReading(backend, uid, 'pounds', { type: 'weight', weight: 166, unit: 'lbs', measuredAt: daysAgo(1, 9) });
  await addReading(backend, uid, 'beyond', { type: 'weight', weight: 300, unit: 'kg', measuredAt: daysAgo(2) });
  await page.goto(`${vitals}weight/more-stats/`);
  await expect(rows(page).first()).toContainText(/Yesterday\s*09:00:00\s*75\s*kg/);
  await choose(page, 0, 'Edit');
  await backend.documents.update(`profiles/${uid}`, { metricSystemId: 1 });
  await expect(page.getByText('lbs').first()).toBeAttached();
  await expect(wheel(page, 'Weight')).toHaveAttribute('aria-valuetext', '75 (kg)');
  await button(page, 'Time 09:00').click();
  await wheel(page, 'Hour').press('ArrowDown');
  await page.getByRole('dialog', { name: 'Select time' }).getByRole('button', { name: 'Done' }).click();

  const question = page.getByRole('alertdialog', { name: 'Unsaved Changes' });
  await expect(page.getByRole('dialog')).toHaveCount(1);
  for (const leave of [() => page.keyboard.press('Escape'), () => page.evaluate(() => history.back())]) {
    await leave();
    await question.getByRole('button', { name: 'Cancel' }).click({ trial: true });
    await page.evaluate(() => history.back());
    await expect(question).toBeHidden();
    await expect(button(page, 'Time 10:00')).toBeVisible();
  }
  await button(page, 'Cancel').click();
  await button(page, 'Yes - Save').click();
  await expect(rows(page).first()).toContainText(/10:00:00\s*166\s*lbs/);

  // 661 lbs lie beyond the wheel's last row.
  await choose(page, 1, 'Edit');
  await button(page, 'Cancel').click();
  await expect(page.getByRole('dialog')).toBeHidden();
  await expect(question).toBeHidden();
  expect(await backend.documents.get('vitalReadings/pounds')).toMatchObject({ weight: 166, unit: 'lbs' });

  await button(page, 'Custom').click();
  await expectAtEase(page);
});

test('cards and table of a wide page follow the last choice, and show a label as text', async ({
  newPerson,
  backend
}) => {
  const { page, uid } = await newPerson({ role: 'senior' });
  await page.setViewportSize(wide);
  for (const [index, days] of [0, 1, 2, 3, 4, 5, 6, 7, 8, 40].entries()) {
    const values = { systolic: 145 - 2 * index, diastolic: 70, pulse: 65 };
    await addReading(backend, uid, `bp${index}`, {
      type: 'blood-pressure-pulse',
      ...values,
      measuredAt: daysAgo(days)
    });
  }
  const label = '<img src=x onerror=alert(1)>';
  await addReading(backend, uid, 'custom', { type: 'other', label, value: 90, unit: 'cm' });
  await addReading(backend, uid, 'older', { type: 'other', label, value: 91, unit: 'cm', measuredAt: daysAgo(1) });
  await page.goto(`${vitals}blood-pressure-pulse/`);
  await expect(latest(page)).toContainText(/145\s*mmHg\s*High\s*DIA\s*70\s*mmHg\s*Regular/);
  const trend = page.getByRole('region', { name: '7-Day Trend' });
  await expect(trend).toContainText(/Avg SYS\s*138 mmHg/);
  await expect(trend.locator('tbody tr')).toHaveCount(7);
  await expect(rows(page)).toHaveCount(7);
  await expect(rows(page).first()).toContainText('High');
  await expectAtEase(page);

  const { promise: released, resolve: release } = Promise.withResolvers<void>();
  await page.route(/runQuery/, (route) => released.then(() => route.fallback()), { times: 1 });
  const [longRead] = await Promise.all([page.waitForRequest(/runQuery/), button(page, '30d').click()]);
  await button(page, '3m').click();
  await expect(rows(page)).toHaveCount(10);
  release();
  await longRead.response();
  await choose(page, 0, 'Delete');
  await expect(page.getByText('blood pressure reading (145/70)?')).toBeVisible();
  await button(page, 'Yes, Delete').click();
  await expect(latest(page)).toContainText('143');
  await expect(trend).toContainText(/Avg SYS\s*137 mmHg/);
  await expect(rows(page)).toHaveCount(9);

  await button(page, 'Reset').click();
  await button(page, 'Yes, Delete All').click();
  await expect(page.getByText('9 readings deleted.')).toBeVisible();
  await expect(page.getByText('No readings found for this period.')).toBeVisible();
  await expect(latest(page)).toContainText('Add your first reading to see results');

  await page.goto(`${vitals}other/`);
  await expect(rows(page)).toHaveCount(2);
  await page.getByRole('slider', { name: '7-Day Trend' }).press('End');
  await expect(page.getByRole('tooltip')).toContainText(label);
  await choose(page, 0, 'Edit');
  await page.getByLabel('Label *').fill(' ');
  // Turning the tablet loses nothing.
  await page.setViewportSize({ width: 800, height: 1280 });
  await expect(page.getByRole('button', { name: 'Done' })).toHaveCount(2);
  await page.setViewportSize(wide);
  await button(page, 'Done').click();
  await expect(page.getByText('Please enter a label.')).toBeVisible();
  await button(page, 'Close').click();
  await button(page, 'No - Close').click();
  await choose(page, 0, 'Delete');
  await expect(page.getByText(`custom reading (${label}: 90 cm)?`)).toBeVisible();
});

test('a chart is read by finger, by keys and as a table; a custom range counts once it is applied', async ({
  newPerson,
  backend
}) => {
  const { page, uid } = await newPerson({ role: 'senior' });
  await page.setViewportSize(wide);
  for (const [days, values] of [
    [1, { systolic: 124, diastolic: 82 }],
    [2, { systolic: 142, diastolic: 91, pulse: 74 }],
    [3, { systolic: 131, diastolic: 84, pulse: 69 }],
    [100, { systolic: 120, diastolic: 78, pulse: 67 }]
  ] as const) {
    await addReading(backend, uid, `bp${days}`, { type: 'blood-pressure-pulse', ...values, measuredAt: daysAgo(days) });
  }
  await page.goto(`${vitals}blood-pressure-pulse/`);
  await expect(rows(page)).toHaveCount(3);
  await expectStarted(page);
  const figures = page.getByRole('table', { name: '7-Day Trend' });
  await expect(figures.getByRole('row', { name: '124 82 not measured' })).toBeAttached();

  const { tap } = await finger(page);
  const tooltip = page.getByRole('tooltip');
  await tap(page.getByRole('slider', { name: '7-Day Trend' }));
  await expect(tooltip).toHaveText(/\d\d\/\d\d 00:00\s*SYS\s*142\s*DIA\s*91\s*Pulse\s*74/);
  await page.keyboard.press('ArrowRight');
  await expect(tooltip).toHaveText(/SYS\s*124\s*DIA\s*82\s*Pulse\s*--/);
  await tap(page.getByRole('heading', { name: '7-Day Trend' }));
  await expect(tooltip).toBeHidden();
  await expectAccessible(page);

  await button(page, 'Custom').click();
  await expect(page.getByText(/· 7 days/)).toBeVisible();
  await page.getByRole('button', { name: 'Date start' }).click();
  await wheel(page, 'Year').press('ArrowUp');
  await button(page, 'Done').click();
  await expect(button(page, 'Apply')).toBeVisible();
  await expect(page.getByText(/· 7 days/)).toBeVisible();
  await expect(rows(page)).toHaveCount(3);
  await button(page, 'Apply').click();
  await expect(page.getByText(/· 37\d days/)).toBeVisible();
  await expect(rows(page)).toHaveCount(4);
  await button(page, '7d').click();
  await expect(rows(page)).toHaveCount(3);
});

test("a caregiver never sees one senior's readings for another, and a bad line loses and doubles none", async ({
  newPerson,
  backend,
  allowErrors
}) => {
  test.slow();
  allowErrors(/ClientError/);
  const anna = await newPerson({ role: 'senior' });
  const josef = await newPerson({ role: 'senior', profile: { metricSystemId: 1 } });
  const ben = await newPerson({ role: 'caregiver' });
  const { page, context } = ben;
  for (const senior of [anna, josef]) await linkPeople(backend, senior, ben);
  await addReading(backend, anna.uid, 'anna', { type: 'weight', weight: 61, unit: 'kg' });
  await addReading(backend, josef.uid, 'josef', { type: 'weight', weight: 90, unit: 'kg' });
  const weight = page.getByRole('link', { name: /Weight/ });
  await manageSenior(page, backend, anna, ben);
  await page.getByRole('link', { name: 'Vitals' }).click();
  await expect(weight).toContainText('61 kg');

  await cutOff(page, /runQuery/);
  await manageSenior(page, backend, josef, ben);
  await page.getByRole('link', { name: 'Vitals' }).click();
  await expect(page.getByText("Couldn't load the readings.")).toBeVisible();
  await expect(weight).toBeHidden();
  await expect(page.getByText('Add your first reading')).toBeHidden();
  await page.unroute(/runQuery/);
  await button(page, 'Try again').click();
  await weight.click();
  await expect(latest(page)).toContainText('198 lbs');
  await expectAtEase(page);

  await button(page, 'Add reading').click();
  await button(page, 'Increase Weight').click();
  await setLine(context, 'deaf');
  const measured = await page.evaluate(() => Date.now());
  await button(page, 'Done').click();
  await expect(page.getByText('Failed to save. Please try again.')).toBeVisible({ timeout: 30_000 });
  await setLine(context, 'good');
  await button(page, 'Done').click();
  await expect(page.getByText('Weight reading saved!')).toBeVisible();
  const saved = (await backend.documents.list('vitalReadings')).filter(({ unit }) => unit === 'lbs');
  expect(saved).toMatchObject([
    { weight: 166, seniorProfileId: josef.uid, recordedByRole: 'caregiver', recordedByProfileId: ben.uid }
  ]);
  // The first try took ten seconds to fail.
  expect(Date.parse(saved[0]!.measuredAt as string) - measured).toBeLessThan(5000);
  await expect
    .poll(() => backend.documents.list('activityEvents'))
    .toMatchObject([{ seniorId: josef.uid, actorName: 'Caregiver', metadata: { unit: 'lbs' } }]);

  await page.getByRole('link', { name: 'See more...' }).click();
  await expect(rows(page)).toHaveCount(2);
  await setLine(context, 'off');
  await button(page, '30d').click();
  await expect(page.getByText('These are the last known ones')).toBeVisible();
  await button(page, 'Reset').click();
  await button(page, 'Yes, Delete All').click();
  await expect(page.getByText("Couldn't delete readings. Please try again.")).toBeVisible();
  await expect(rows(page)).toHaveCount(2);
  await page.goBack();
  await expect(latest(page)).toContainText('166 lbs');
  await expect(page.getByText("Couldn't load the readings.")).toBeVisible();
  await setLine(context, 'good');
  await expect(page.getByText("Couldn't load the readings.")).toBeHidden();
});

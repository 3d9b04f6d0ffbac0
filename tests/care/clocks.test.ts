// A senior's days and hours are hers, also where her daughter reads and writes them on another continent.
import type { Page } from '@playwright/test';
import { expect, linkPeople, test } from '../fixtures.ts';
import { manageSenior } from '../helpers/people.ts';
import { aRoutine } from '../helpers/records.ts';
import { button, open, press, region, wheel } from '../helpers/screen.ts';

const hour = 3_600_000;
/** Neither place changes its clocks: they are twelve and a half hours apart all year. */
const [home, abroad] = ['Asia/Kolkata', 'America/Phoenix'];

async function moveTo(page: Page, timezoneId: string): Promise<void> {
  const browser = await page.context().newCDPSession(page);
  await browser.send('Emulation.setTimezoneOverride', { timezoneId });
}

/** A dialog takes no press before it stands still. */
async function turn(page: Page, name: string, to: string, key: 'ArrowUp' | 'ArrowDown'): Promise<void> {
  await expect(async () => {
    await wheel(page, name).press(key);
    await expect(wheel(page, name)).toHaveAttribute('aria-valuetext', to, { timeout: 100 });
  }).toPass();
}

async function turnHour(page: Page, to: string, key: 'ArrowUp' | 'ArrowDown'): Promise<void> {
  await press(page, /^Time \d/);
  await turn(page, 'Hour', to, key);
  await press(page, 'Done');
  await expect(page.getByRole('dialog')).toHaveCount(0);
}

test("a daughter far away reads and writes her mother's hours, who then visits her", async ({ newPerson, backend }) => {
  test.slow();
  const [mother, daughter] = [await newPerson({ role: 'senior' }), await newPerson({ role: 'caregiver' })];
  // 10:44 at home, and 22:14 of the day before where the daughter is.
  const now = new Date(Date.now() + 24 * hour);
  now.setUTCHours(5, 14, 0, 0);
  await backend.advanceClock(Math.round((now.getTime() - Date.now()) / 60_000));
  /** A moment of today at home, or so many days before. */
  const at = (time: string, days = 0) => {
    const today = Date.parse(`${now.toISOString().slice(0, 10)}T${time}+05:30`);
    return new Date(today - days * 24 * hour).toISOString();
  };
  const dateOf = (days: number) => at('12:00', days).slice(5, 10).split('-').reverse().join('/');

  await linkPeople(backend, mother, daughter, { seniorTitle: 'Mum' });
  const own = { seniorProfileId: mother.uid, isDeleted: false };
  await backend.documents.set('routines/pill', {
    ...aRoutine(mother.uid, 'Ramipril', { timezone: home }),
    meds: [{ id: '1', name: 'Ramipril', type: 'tablet', dose: '5 mg', amount: '1' }]
  });
  const dose = { ...own, routineId: 'pill', alertType: 'alarm', userAction: 'none' };
  await backend.documents.set('routineSchedules/missed', { ...dose, scheduledTime: at('08:00', 1), status: 'timeout' });
  await backend.documents.set('routineSchedules/taken', {
    ...dose,
    ...{ scheduledTime: at('08:00'), status: 'executed', userAction: 'taken' }
  });
  const reading = { type: 'blood-sugar-glucose', measuredAt: at('13:15:27.500', 1), mealContext: 'post-meal' };
  await backend.documents.set('vitalReadings/sugar', { ...own, ...reading, glucose: 150, recordedByRole: 'senior' });

  const { page } = daughter;
  await moveTo(page, abroad);
  await open(page, '/app/caregiver/reports/');
  await expect(page.getByText('Kolkata time, now 10:4')).toBeVisible();
  const days = region(page, /^Pill Tracker/).getByRole('listitem');
  await expect(days.nth(-2)).toHaveAccessibleName(`${dateOf(1)}: Missed`);
  await expect(days.last()).toHaveAccessibleName(`${dateOf(0)}: Taken today`);

  await manageSenior(page, backend, mother, daughter);
  await open(page, '/app/senior/routine/add/daily-habit/');
  await press(page, /^Frequency/);
  await page.getByRole('option', { name: 'One-time Only' }).click();
  await expect(page.getByRole('dialog')).toHaveCount(0);
  await expect(button(page, /^Time 10:4/)).toBeVisible();
  const warning = page.getByText('The selected date/time is in the past');
  await turnHour(page, '09', 'ArrowUp');
  await expect(warning).toBeVisible();
  await turnHour(page, '11', 'ArrowDown');
  await expect(warning).toBeHidden();
  await press(page, 'Save');
  await expect(page).toHaveURL('/app/senior/routine/');
  const stored = (await backend.documents.list('routines')).find(({ id }) => id !== 'pill')!;
  expect(stored).toMatchObject({ time: expect.stringMatching(/^11:4/), timezone: home });
  expect(stored.specificDate).toContain(now.toISOString().slice(0, 10));

  await open(page, '/app/senior/vitals/blood-sugar-glucose/more-stats/');
  await page.getByRole('table', { name: 'Readings' }).locator('tbody tr:has(th)').getByRole('button').click();
  await page.getByRole('menuitem', { name: 'Edit' }).click();
  await expect(button(page, 'Time 13:15')).toBeVisible();
  await turn(page, 'Glucose', '151 (mg/dL)', 'ArrowDown');
  await page.getByRole('dialog').getByRole('button', { name: 'Done' }).last().click();
  await expect.poll(() => backend.documents.get('vitalReadings/sugar')).toMatchObject({ ...reading, glucose: 151 });

  await moveTo(mother.page, abroad);
  await open(mother.page, '/app/senior/routine/');
  const pill = mother.page.getByRole('button', { name: /^Ramipril/ });
  await expect(pill).toContainText('08:00 Kolkata time · Every day');
  await press(mother.page, 'Change all to Phoenix time');
  await press(mother.page, "Yes, I'm sure");
  await expect(pill).toContainText('08:00 Every day');
  expect((await backend.documents.list('routines')).map(({ timezone }) => timezone)).toEqual([abroad, abroad]);
  // Eight o'clock where she is now.
  await expect
    .poll(async () => (await backend.documents.list('routineSchedules')).map(({ scheduledTime }) => scheduledTime))
    .toContain(at('20:30'));
  await open(page, '/app/dashboard/');
  await expect(page.getByText(/ time, now /)).toHaveCount(0);
});

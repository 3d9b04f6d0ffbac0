// One family from end to end, through the screens alone: nothing is put into the backend but the time.
import type { Page } from '@playwright/test';
import { filmCode } from './helpers/camera.ts';
import { expect, overtaken, test } from './fixtures.ts';
import { follow, region, wide } from './helpers/screen.ts';
import { control, openTv, press as pressOnRemote } from './helpers/tv.ts';

test.use({ actionTimeout: 30_000, reducedMotion: 'reduce' });
// The whole journey is a single test, so this limit of five minutes covers all its steps together.
test.describe.configure({ timeout: 300_000 });

const password = 'sun flower';

/**
 * Where several buttons match, the last in document order is clicked; without last() Playwright
 * would refuse the ambiguous name.
 */
const press = (page: Page, name: string | RegExp) => page.getByRole('button', { name, exact: true }).last().click();

/** Reads what the dialog says and closes it by its button. */
async function acknowledge(page: Page, text: string): Promise<void> {
  // The text picks out the expected dialog, so another one that happens to be open is not closed
  // by mistake.
  const dialog = page.getByRole('alertdialog').filter({ hasText: text });
  await dialog.getByRole('button').last().click();
  await expect(dialog).toBeHidden();
}

async function register(page: Page, name: string, role: string): Promise<void> {
  await follow(page, 'Create New Account');
  await follow(page, 'Register with Email');
  await page.getByLabel('Name').fill(name);
  // The address follows from the name in lower case; the step at the computer signs in with
  // Margaret's, so the two must stay in line.
  await page.getByLabel('Email').fill(`${name.toLowerCase()}@example.com`);
  await page.getByLabel('Password', { exact: true }).fill(password);
  await press(page, 'Create an Account');
  await page.getByRole('switch', { name: role }).click();
  await press(page, 'Continue');
  await acknowledge(page, 'Registration Completed!');
  await expect(page).toHaveURL('/app/dashboard/');
}

test('a daughter sets a medicine for her mother, and all their screens tell the same story', async ({
  backend,
  contexts,
  device,
  allowErrors
}) => {
  allowErrors(overtaken); // Of two devices that write one record at once, the slower tries again.
  // Four contexts, each with its own storage and host, so that the sign-ins don't mix. All of them
  // are in contexts.all, which is how leapTo reaches them.
  const [phone, tv] = [await device('phone'), await device('tv')];
  const [computer, anna] = [await (await contexts.open()).newPage(), await (await contexts.open()).newPage()];
  // A locator is looked up anew at each use, so it can be defined before the two are linked and
  // the card exists.
  const card = anna.getByRole('listitem', { name: 'Margaret' });
  const openCard = () => card.getByRole('button', { name: /^Margaret/ }).click();

  /** The pages leap first: a card that was open by then would take the leap for an hour without an answer. */
  async function leapTo(moment: Date): Promise<void> {
    // The leap is measured from the backend's clock, which has moved away from the real one after
    // the first call. From 9:04 to 10:02, for example, it is 58 minutes, and the pages and the
    // backend move by the same amount.
    const { now } = await backend.request<{ now: string }>('GET', '/__local/clock');
    const leap = moment.getTime() - Date.parse(now);
    for (const context of contexts.all) await context.clock.fastForward(leap);
    await backend.request('POST', '/__local/clock', { advanceMinutes: leap / 60_000 });
  }
  // Tomorrow morning, so that all of it happens on one day.
  const morning = new Date();
  // Hour 33 runs over into the next day and gives nine in the morning there, also across the end
  // of a month.
  morning.setHours(24 + 9, 0, 0, 0);
  await leapTo(morning);

  await test.step('Margaret registers on her phone, and Anna in a browser', async () => {
    for (const page of [phone, anna]) await page.goto('/members/');
    await press(phone, 'Next');
    await press(phone, 'Next');
    // The two can register side by side because each call touches only its own page.
    await Promise.all([register(phone, 'Margaret', 'I am a Senior'), register(anna, 'Anna', 'I am a Caregiver')]);
    await phone.evaluate(() => window.device.permit({ displayOverOtherApps: 'granted', postNotifications: 'granted' }));
  });

  await test.step('Anna enters the code that her mother shows', async () => {
    await follow(phone, 'Care');
    await follow(phone, /Add your first caregiver/);
    await press(phone, 'Relationship Other Relative');
    await phone.getByText('Daughter', { exact: true }).click();
    await phone.getByRole('button', { name: 'Done' }).first().click();
    await expect(phone.getByRole('radio', { name: 'Full Account Manager' })).toBeChecked();
    await press(phone, 'Continue');
    await anna.goto('/app/caregiver/add-new-senior/');
    // The name needs a digit after "Copy" and the button must be enabled, so reading its text
    // waits until there is a code to copy.
    const shown = phone.getByRole('button', { name: /^Copy \d/, disabled: false });
    // Sixteen digits and three hyphens make the 19 characters that are cut out of the button's
    // text.
    await anna.getByLabel("Senior's code").fill(/[\d-]{19}/.exec((await shown.textContent())!)![0]);
    await press(anna, 'Connect');
    // Both sides are told about the link, and each dialog has to be closed before its page is used
    // further.
    await acknowledge(anna, "You are now linked to Margaret's profile.");
    await acknowledge(phone, 'Anna can now assist you');
    await expect(phone.getByRole('button', { name: 'Daughter Anna' })).toBeVisible();
  });

  await test.step('Margaret enters the code that her TV shows', async () => {
    await openTv(tv);
    await expect(control(tv, 'button-get-started')).toBeFocused();
    await pressOnRemote(tv, 'Enter');
    const code = /\d{4}-\d{4} \d{4}-\d{4}/;
    // This waits until the code is drawn. Reading the text further down happens only once, and too
    // early a look would leave exec with null.
    await expect(control(tv, 'qr-code-frame')).toContainText(code);
    await follow(phone, 'Settings');
    await follow(phone, /^Connected Devices/);
    await filmCode(phone); // The camera sees nothing, so she types.
    await follow(phone, /Scan TV QR code/);
    const shown = code.exec((await control(tv, 'qr-code-frame').textContent())!)![0];
    await phone.getByRole('textbox', { name: 'Code from the TV' }).fill(shown);
    await press(phone, 'Link TV');
    await press(phone, 'Continue');
    // The remote's Enter goes to whatever has the focus, so the focus is checked before the key is
    // pressed.
    await expect(tv.getByRole('button', { name: /Got it/ })).toBeFocused();
    await pressOnRemote(tv, 'Enter');
    await expect(tv.getByRole('banner')).toContainText('Margaret');
    await expect(tv.getByText('No Health Data Yet')).toBeVisible();
  });

  await test.step('a reading from the phone shows on the TV', async () => {
    await phone.goto('/app/senior/vitals/');
    await press(phone, /Add your first reading/);
    await press(phone, /^Blood Pressure & Pulse/);
    // One step down takes the upper value from 120 to 119, while the lower one stays at 80. The TV
    // now and the report at the end must show these same two numbers.
    await press(phone, 'Decrease Systolic');
    await expect(phone.getByRole('spinbutton', { name: 'Systolic' })).toHaveAttribute('aria-valuenow', '119');
    await press(phone, 'Done');
    await expect(tv.getByRole('article', { name: 'Blood Pressure' })).toContainText(/119\s*\/\s*80/);
    await tv.close();
    // The phone stays on this screen from here on; the later steps look for the medicine in its
    // plan.
    await follow(phone, 'Today');
  });

  await test.step('Margaret signs in on her computer too', async () => {
    await computer.setViewportSize(wide);
    await computer.goto('/members/login/email/');
    await computer.getByLabel('Email').fill('margaret@example.com');
    await computer.getByLabel('Password', { exact: true }).fill(password);
    await press(computer, 'Login');
    await expect(computer).toHaveURL('/app/dashboard/');
  });

  // The step returns the time that was really set, and the alarm, the history and the phone's
  // routines are compared with it. A fixed 10:00 would not do, because the clock runs on while the
  // earlier steps work.
  const due = await test.step('Anna sets a medicine for her, an hour from now', async () => {
    await openCard();
    await expect(anna.getByRole('group', { name: 'Device Connectivity' })).toContainText(/Browser/);
    await press(anna, /Full Profile Management/);
    await follow(anna, 'Routine');
    await press(anna, /Add your first routine/);
    await anna
      .getByRole('dialog')
      .getByRole('button', { name: /^Medication/ })
      .click();
    await press(anna, '+ Add medication');
    await anna.getByLabel('Medication name').fill('Ramipril');
    await anna.getByLabel('Strength (optional)').fill('5 mg');
    await anna.keyboard.press('Enter');
    await press(anna, /^(Select )?Time/);
    // In this picker the down key moves to the later hour, from 9 to 10; the minutes stay as they
    // were.
    await anna.getByRole('spinbutton', { name: 'Hour' }).press('ArrowDown');
    await anna.getByRole('dialog').getByRole('button', { name: 'Done' }).click();
    // The preview is read before saving, as the chosen time is needed after the form has gone.
    const preview = await anna.getByText(/^Ramipril 1 tablet, 5 mg · 10:\d\d · Daily$/).textContent();
    await press(anna, 'Save');
    await expect(anna.getByRole('button', { name: 'Ramipril' })).toBeVisible();
    return /10:\d\d/.exec(preview!)![0];
  });

  await test.step("it is handed to the phone's alarms, and rings on the computer", async () => {
    // Both pages must have received the medicine before the time leaps, or there would be nothing
    // on them to fall due.
    for (const page of [phone, computer]) await expect(region(page, 'Upcoming')).toContainText('Ramipril');
    // The routines may be handed over more than once, so the newest call counts. Before the first
    // one the result is undefined, and the poll tries again.
    const handedOver = () =>
      phone.evaluate(() => window.device.calls.findLast(({ method }) => method === 'syncAllRoutines')?.options);
    await expect.poll(handedOver, { timeout: 30_000 }).toMatchObject({ routines: [{ title: 'Ramipril', time: due }] });

    // The day's date and the "10:mm" of the preview are joined and read as local time, which gives
    // the very start of the due minute.
    await leapTo(new Date(`${morning.toDateString()} ${due}`));
    const alarm = computer.getByRole('alertdialog', { name: 'Ramipril' });
    await expect(alarm).toHaveAccessibleDescription(/Ramipril 5 mg x1 tablet/);
    await alarm.getByRole('button', { name: 'I TOOK THEM' }).click();
    await expect(alarm).toBeHidden();
  });

  await test.step('the answer shows in plan, history, dashboard, feed and report', async () => {
    // The answer was given on the computer alone, so the phone has to learn of it through the
    // backend.
    for (const page of [computer, phone]) {
      await expect(page.getByRole('main').getByRole('listitem').filter({ hasText: 'Ramipril' })).toContainText('Taken');
    }

    await anna.getByRole('button', { name: 'Ramipril' }).click();
    await press(anna, 'History');
    await expect(anna.getByRole('article').filter({ hasText: 'Taken' })).toContainText(due);

    await follow(anna, 'Settings');
    // Anna has been working in Margaret's profile since "Full Profile Management"; she leaves it
    // here before opening the card on her own dashboard again.
    await press(anna, 'Disconnect');
    await openCard();
    await expect(card).toContainText('Ramipril: Completed');

    await follow(anna, 'Activity');
    const feed = anna.getByRole('list', { name: 'Activity' }).getByRole('listitem');
    // An array asks for exactly these entries in this order: the medicine, which came last, stands
    // above the earlier reading.
    await expect(feed).toHaveText([/Took Medication/, /Blood Pressure.*Reading/]);

    await follow(anna, 'Reports');
    // One dose was due and it was taken, which makes 100%.
    await expect(region(anna, 'Adherence score')).toContainText(/Margaret took 100%/);
    await expect(region(anna, 'Blood Pressure').getByRole('definition')).toHaveText(['119 mmHg', '80 mmHg']);
  });
});

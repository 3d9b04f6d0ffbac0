// Everybody with an iPhone uses the app in Safari, which has rules of its own for boxes and for sound.
import { setTimeout as wait } from 'node:timers/promises';
import { safariPath } from '../../tools/browser.ts';
import { expect, linkPeople, test as base } from '../fixtures.ts';
import { createAccount } from '../helpers/people.ts';
import { openSafari, type Safari } from '../helpers/safari.ts';

const test = base.extend<{ safari: Safari }>({
  // eslint-disable-next-line no-empty-pattern
  safari: async ({}, use, { skip }) => {
    const path = safariPath();
    skip(!path, "Safari's engine can't be had here.");
    const safari = await openSafari(path!);
    await use(safari);
    safari.close();
  }
});

test.slow(); // It leaves the page alone for a quarter of a minute.
/** Without a graphics card the engine draws so slowly that a busy machine takes its time for each step. */
const patiently = expect.configure({ timeout: 60_000 });

/** Runs in the page: what the dialog says, unless some of it is hidden. */
function readDialog(): string {
  const content = document.querySelector<HTMLElement>('[role="alertdialog"] > div');
  return content && content.scrollHeight <= content.clientHeight ? content.innerText : '';
}

test('a wrong password is explained in full sight, and an alarm sounds long after the last press', async ({
  safari,
  backend
}) => {
  const [margaret, anna] = [await createAccount(backend, 'senior'), await createAccount(backend, 'caregiver')];
  await linkPeople(backend, margaret, anna);
  await safari.goto(`${backend.url}/members/login/email/`);
  await safari.fill('[name="email"]', margaret.email);
  await safari.fill('[name="password"]', 'wrong');
  await safari.press('[type="submit"]');
  await patiently.poll(() => safari.evaluate(readDialog)).toContain('The email or password you entered is incorrect.');

  await safari.press('[role="alertdialog"] button');
  await safari.fill('[name="password"]', margaret.password);
  await safari.press('[type="submit"]');
  await patiently.poll(async () => JSON.stringify(await backend.documents.list('devices'))).toContain(margaret.uid);
  await safari.reload();
  await patiently.poll(() => safari.evaluate(() => !!document.querySelector('audio'))).toBe(true);
  await safari.evaluate(() => void window.dispatchEvent(new Event('click'))); // As with the end of a swipe: no press.
  await safari.press('h1');
  await wait(15_000); // For some seconds after a press any sound is let through.
  await fetch(`${backend.url}/demo-tovira/europe-west1/triggerNoteAlert`, {
    method: 'POST',
    headers: { authorization: `Bearer ${anna.idToken}`, 'content-type': 'application/json' },
    body: JSON.stringify({ data: { seniorProfileId: margaret.uid, noteText: 'Call me' } })
  });
  await patiently.poll(() => safari.evaluate(() => document.querySelector('audio')!.currentTime)).toBeGreaterThan(0);
});

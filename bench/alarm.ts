// An alarm in two browsers of one senior, at the machine's own speed.
import { setTimeout as wait } from 'node:timers/promises';
import { chromium, expect, type Page } from '@playwright/test';
import { startBackend } from '../tests/helpers/backend.ts';
import { keepSignedIn } from '../tests/helpers/people.ts';
import { browserPath } from '../tools/browser.ts';
import { buildApp } from '../tools/build.ts';
import { printTable, rounds, withSpread } from './figures.ts';
import { aMedicine, createSenior, inHours } from './senior.ts';

/** The time of the first frame that shows the alarm's card, or that has neither the card nor its sound. */
async function whenAlarm(page: Page, state: 'shows' | 'is over'): Promise<number> {
  // Runs in the page and is repeated until it returns something truthy, so 0 means to go on
  // waiting. The time is taken there too, which keeps the way back to this process out of the
  // figure.
  const time = await page.waitForFunction((state) => {
    const hasCard = !!document.querySelector('[role=alertdialog]');
    // A page without an audio element counts as silent.
    const isSilent = document.querySelector('audio')?.paused ?? true;
    return (state === 'shows' ? hasCard : !hasCard && isSilent) ? Date.now() : 0;
  }, state);
  return time.jsonValue();
}

export async function measureAlarm(): Promise<void> {
  const backend = await startBackend(buildApp());
  const { documents } = backend;
  const senior = await createSenior(backend);
  const browser = await chromium.launch({ executablePath: browserPath() });

  async function openPlan(): Promise<Page> {
    // `browser.newPage` opens a context of its own each time, so the two pages share no storage
    // and register as two devices.
    const page = await browser.newPage({ baseURL: backend.url, viewport: { width: 390, height: 844 } });
    await keepSignedIn(page, senior);
    await page.goto('/app/dashboard/');
    await page.getByRole('article').first().waitFor();
    return page;
  }
  const [kitchen, bedroom] = [await openPlan(), await openPlan()];
  const countReady = async () => (await documents.list('devices')).filter(({ fcmToken }) => fcmToken).length;
  // An alarm before both devices have their token would measure the registration as well.
  await expect.poll(countReady, { timeout: 30_000 }).toBe(2);

  const toCard: number[] = [];
  const toSilence: number[] = [];
  for (let round = 0; round < rounds; round++) {
    const routineId = `round-${round}`;
    // Five hours ahead, so that the dose is planned but can't ring until the round moves it.
    await documents.set(`routines/${routineId}`, aMedicine(senior.uid, 'Aspirin', inHours(5)));
    await wait(2000); // The backend plans the dose, and the pages come to rest.
    const { id } = (await documents.list('routineSchedules')).find((dose) => dose.routineId === routineId)!;
    // Far enough ahead for the update to be stored before the dose is due. The figure counts from
    // this time, not from the write.
    const due = new Date(Date.now() + 1500);
    const care = { startedAt: null, isTold: false, nextStepAt: due };
    await documents.update(`routineSchedules/${id}`, { scheduledTime: due, care });
    const shownAt = await Promise.all([whenAlarm(kitchen, 'shows'), whenAlarm(bedroom, 'shows')]);
    // The later page counts, since the figure is for the card in both.
    toCard.push(Math.max(...shownAt) - due.getTime());

    const answer = kitchen.getByRole('alertdialog').getByRole('button', { name: 'I TOOK THEM' });
    await wait(1500); // Nobody answers a card before having read it.
    // The watch starts before the click and is awaited after it, so that the first silent frame
    // isn't missed.
    const silence = whenAlarm(bedroom, 'is over');
    // Click and time are taken in one step within the page. Both browsers run on this machine, so
    // their times can be compared.
    const answeredAt = await answer.evaluate((button: HTMLElement) => (button.click(), Date.now()));
    toSilence.push((await silence) - answeredAt);
  }
  await browser.close();
  await backend.stop();

  printTable([
    ['An alarm in two browsers', `median of ${rounds}`],
    ['from the due time to its card in both', withSpread(toCard)],
    ['from an answer to silence in the other', withSpread(toSilence)]
  ]);
}

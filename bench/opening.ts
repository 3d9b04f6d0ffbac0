// How long a page takes on a modest phone with a modest line, until it can be read with no loader over it.
import { type BrowserContext, chromium } from '@playwright/test';
import { startBackend } from '../tests/helpers/backend.ts';
import { type Account, keepSignedIn } from '../tests/helpers/people.ts';
import { browserPath } from '../tools/browser.ts';
import { buildApp } from '../tools/build.ts';
import { median, printTable, rounds, withSpread } from './figures.ts';
import { buildFloor } from './floor.ts';
import { createSenior } from './senior.ts';

/** What the visitor has come to read. */
type Wanted = { selector: string; text: string };
type Visit = { time: number; bytes: number; requests: number };

const phone = { viewport: { width: 390, height: 844 }, isMobile: true, hasTouch: true, locale: 'en-US' };
const line = { offline: false, latency: 150, downloadThroughput: 1_600_000 / 8, uploadThroughput: 750_000 / 8 };

/** Runs in the page: reports the first frame in which the text is on the screen, and the loader wholly gone. */
function watchFor({ selector, text }: Wanted): void {
  const isShown = (element: Element) => {
    const { top, height } = element.getBoundingClientRect();
    return height > 0 && top < innerHeight && element.checkVisibility({ opacityProperty: true });
  };
  // A frame is asked for only when there is something to look at: frames cost the time that is being measured.
  const changes = new MutationObserver(() => {
    changes.disconnect();
    requestAnimationFrame(look);
  });
  const awaitChange = () => changes.observe(document, { childList: true, characterData: true, subtree: true });
  awaitChange();

  function look(): void {
    const loader = document.getElementById('loader-backdrop');
    const found = [...document.querySelectorAll(selector)].find((element) => element.textContent.includes(text));
    if (!found) awaitChange();
    else if ((loader && isShown(loader)) || !isShown(found)) requestAnimationFrame(look);
    else console.info(`Readable at ${performance.now()}`);
  }
}

/** Opens the address in a new tab, and leaves that open for `stay` milliseconds more. */
async function visit(context: BrowserContext, url: string, wanted: Wanted, stay = 0): Promise<Visit> {
  const page = await context.newPage();
  const tools = await context.newCDPSession(page);
  let [bytes, requests] = [0, 0];
  tools.on('Network.loadingFinished', ({ encodedDataLength }) => {
    bytes += encodedDataLength;
    if (encodedDataLength) requests++;
  });
  await tools.send('Network.enable');
  await tools.send('Network.emulateNetworkConditions', line);
  await tools.send('Emulation.setCPUThrottlingRate', { rate: 4 });
  await page.addInitScript(watchFor, wanted);
  // Asking the page instead would make it run Playwright's own scripts while it starts.
  const [message] = await Promise.all([
    page.waitForEvent('console', { predicate: (one) => one.text().startsWith('Readable at'), timeout: 60_000 }),
    page.goto(url, { waitUntil: 'commit' })
  ]);
  const result = { time: Number(message.text().split(' ').at(-1)), bytes, requests };
  await page.waitForTimeout(stay);
  await page.close();
  return result;
}

/** A phone's browser that has been nowhere. Its profile is a temporary folder: a private window would cache less. */
async function openPhone(baseURL: string): Promise<BrowserContext> {
  return chromium.launchPersistentContext('', { ...phone, baseURL, executablePath: browserPath() });
}

/** Leaves the sign-in in the browser and nothing else: no code, no profile, no routines. */
async function signIn(context: BrowserContext, account: Account): Promise<void> {
  const page = await context.newPage();
  await keepSignedIn(page, account);
  await page.close();
}

export async function measureOpening(): Promise<void> {
  const [app, floor] = [await startBackend(buildApp()), await startBackend(buildFloor())];
  const senior = await createSenior(app);
  const plan = [`${app.url}/app/dashboard/`, { selector: 'main article', text: 'Ramipril' }] as const;

  async function firstVisit(url: string, wanted: Wanted, account?: Account): Promise<Visit> {
    const context = await openPhone(app.url);
    if (account) await signIn(context, account);
    return visit(context, url, wanted).finally(() => context.close());
  }

  const ownPhone = await openPhone(app.url);
  await signIn(ownPhone, senior);
  // The browser keeps compiled code only of what it has run twice.
  for (const stay of [8000, 3000, 3000]) await visit(ownPhone, ...plan, stay);

  const rows = [
    {
      name: 'the floor: an empty page of the framework',
      goal: 1,
      measure: () => firstVisit(floor.url, { selector: 'h1', text: 'Nothing else' })
    },
    { name: "today's plan, returning (code cached, new tab)", goal: 2.6, measure: () => visit(ownPhone, ...plan) },
    { name: "today's plan, nothing cached", goal: 4.6, measure: () => firstVisit(...plan, senior) },
    {
      name: '/members/, first visit',
      goal: 2.2,
      measure: () => firstVisit(`${app.url}/members/`, { selector: 'main a', text: 'Create New Account' })
    },
    { name: '/, first visit', goal: 1.5, measure: () => firstVisit(app.url, { selector: 'main h1', text: ' ' }) }
  ].map((row) => ({ ...row, visits: [] as Visit[] }));

  // In turns, so that a busy moment of the machine hits all rows alike.
  for (let round = 0; round < rounds; round++) for (const row of rows) row.visits.push(await row.measure());
  await Promise.all([ownPhone.close(), app.stop(), floor.stop()]);

  const medianOf = (visits: Visit[], figure: keyof Visit) => median(visits.map((one) => one[figure]));
  printTable([
    ['Until it can be read (processor ÷ 4, 1.6 Mbit/s, 150 ms)', '× floor', 'goal', `median of ${rounds}`, 'fetched'],
    ...rows.map(({ name, goal, visits }) => [
      name,
      (medianOf(visits, 'time') / medianOf(rows[0]!.visits, 'time')).toFixed(2),
      goal.toFixed(1),
      withSpread(visits.map(({ time }) => time)),
      `${Math.round(medianOf(visits, 'bytes') / 1000)} kB in ${medianOf(visits, 'requests')}`
    ])
  ]);
}

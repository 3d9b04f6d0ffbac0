// What every browser test starts from: `import { expect, test } from '../fixtures.ts';`
//
// Each test has a backend of its own, each person a browser context of their own on a host name of their own: a
// browser opens only six connections to one host, and the live database holds two of them for every page.
import { randomUUID } from 'node:crypto';
import { type Browser, type BrowserContext, expect, type Page, test as base } from '@playwright/test';
import type { DemoName } from '../backend/demo/family.ts';
import { deviceScript, type DeviceKind } from '../backend/device/index.ts';
import { type Backend as OwnBackend, type Fields, startBackend } from './helpers/backend.ts';
import { isFaultOfLine } from './helpers/lines.ts';
import { type Account, createAccount, findDemoAccount, keepSignedIn, type Role } from './helpers/people.ts';
import { phone } from './helpers/screen.ts';

export { linkPeople } from './helpers/people.ts';

export { expect };

declare global {
  interface Window {
    /** The device on the desk, in pages that have one (backend/device/device.js). */
    device: {
      calls: { plugin: string; method: string; options: Record<string, unknown> }[];
      raise(event: string, data?: object): void;
      isHeard(event: string): boolean;
      answer(method: string, value?: unknown): void;
      reject(method: string, error: string, code?: string): void;
      permit(permissions: Record<string, string>): void;
      queueAnswer(response: object): void;
      answerAlarm(alarmId: string, alertAction: string): void;
      holdDownloads(isHeld: boolean): void;
      pressBack(): void;
      showKeyboard(isVisible: boolean): void;
      setActive(isActive: boolean): void;
    };
  }
}

type Backend = OwnBackend & {
  /**
   * Moves the time of the backend and of every open page, and runs what became due. Wait first until the pages show
   * their records: a connection that is still being made takes the leap for a dead network.
   */
  advanceClock(minutes: number): Promise<void>;
};

type PersonOptions = { role?: Role; device?: DeviceKind; profile?: Fields };
type Person = Account & { context: BrowserContext; page: Page };

type Fixtures = {
  backend: Backend;
  /** An account with a profile, signed in in a browser of its own. The page is still blank: `await anna.page.goto('/')`. */
  newPerson(options?: PersonOptions): Promise<Person>;
  /** Likewise one of the people of `npm start`, with the month that lies behind them. */
  demoPerson(name: DemoName, options?: Pick<PersonOptions, 'device'>): Promise<Person>;
  /** A page of nobody in particular in the native shell of that device. */
  device(kind: DeviceKind): Promise<Page>;
  /** Errors that this test causes on purpose. All others, on any page, fail it. */
  allowErrors(...patterns: RegExp[]): void;
  contexts: Contexts;
};

type Contexts = { open(device?: DeviceKind): Promise<BrowserContext>; all: Set<BrowserContext>; allowed: RegExp[] };

const harmless = [
  /favicon\.ico/, // Browsers ask for it by themselves.
  /google\.com\/images\/cleardot\.gif/, // The database's way to find out whether the network is there.
  /RPC_ERROR HTTP error has no status/, // Also for a request that the leaving of its page broke off.
  // Somebody wrote a record between its reading and writing; the database tries again. A real failure is reported.
  /40[09] \([\w ]+\) .*documents:commit/,
  // A read that was under way when its person signed out. Here too the app reports what really failed.
  /40[13] \(\w+\) .*documents:(batchGet|runQuery)/
];

/** For `allowErrors`: a write is refused that a sign-out, or somebody else's change, has overtaken. */
export const overtaken = /40[13] .*documents:commit/;

const screens: Record<DeviceKind, { width: number; height: number }> = {
  phone,
  tablet: { width: 800, height: 1280 },
  tv: { width: 1280, height: 720 }
};

const ownHost = (url: string) => url.replace('localhost', `${randomUUID().slice(0, 8)}.localhost`);

/** Notes every error that a page of the context throws or prints. */
function watch(context: BrowserContext, errors: string[]): void {
  context.on('weberror', (event) => errors.push(event.error().stack ?? String(event.error())));
  context.on('console', (message) => {
    const error = `${message.text()} (${message.location().url})`;
    if (message.type() === 'error' && !isFaultOfLine(context, error)) errors.push(error);
  });
}

async function openContext(browser: Browser, url: string, device?: DeviceKind): Promise<BrowserContext> {
  const context = await browser.newContext({ baseURL: ownHost(url), ...(device && { viewport: screens[device] }) });
  await context.clock.install();
  if (device) {
    await context.addInitScript({ content: deviceScript(device) });
    await context.grantPermissions(['clipboard-read', 'clipboard-write']); // It stands in for the device's own.
  }
  return context;
}

async function signIn(contexts: Contexts, account: Account, device?: DeviceKind): Promise<Person> {
  const context = await contexts.open(device);
  const page = await context.newPage();
  await keepSignedIn(page, account);
  return { ...account, context, page };
}

export const test = base.extend<Fixtures & { ownBackend: OwnBackend }, { spare: { next: Promise<OwnBackend> } }>({
  // The next test's backend starts while this one runs, so that no test waits for it.
  spare: [
    // Playwright reads from the pattern which fixtures this one needs: none.
    // eslint-disable-next-line no-empty-pattern
    async ({}, use) => {
      const spare = { next: startBackend() };
      await use(spare);
      await (await spare.next).stop();
    },
    { scope: 'worker' }
  ],

  ownBackend: async ({ spare }, use) => {
    const starting = spare.next;
    spare.next = startBackend();
    const backend = await starting;
    await use(backend);
    await backend.stop();
  },

  contexts: async ({ browser, ownBackend }, use) => {
    const errors: string[] = [];
    const contexts: Contexts = {
      all: new Set(),
      allowed: [...harmless],
      async open(device) {
        const context = await openContext(browser, ownBackend.url, device);
        watch(context, errors);
        contexts.all.add(context);
        return context;
      }
    };
    await use(contexts);
    // Closing breaks off what is under way, so what a page says from here on doesn't count.
    const unexpected = errors.filter((error) => !contexts.allowed.some((pattern) => pattern.test(error)));
    for (const context of contexts.all) await context.close();
    expect(unexpected).toEqual([]);
  },

  backend: async ({ ownBackend, contexts }, use) => {
    await use({
      ...ownBackend,
      async advanceClock(minutes) {
        await ownBackend.request('POST', '/__local/clock', { advanceMinutes: minutes });
        for (const context of contexts.all) await context.clock.fastForward(minutes * 60_000);
      }
    });
  },

  context: async ({ contexts }, use) => use(await contexts.open()),
  allowErrors: async ({ contexts }, use) => use((...patterns) => void contexts.allowed.push(...patterns)),
  device: async ({ contexts }, use) => use(async (kind) => (await contexts.open(kind)).newPage()),

  newPerson: async ({ contexts, ownBackend }, use) =>
    use(async ({ role, device, profile } = {}) =>
      signIn(contexts, await createAccount(ownBackend, role, profile), device)
    ),

  demoPerson: async ({ contexts, ownBackend }, use) =>
    use(async (name, { device } = {}) => signIn(contexts, await findDemoAccount(ownBackend, name), device))
});

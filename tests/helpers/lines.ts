// Puts a browser on a bad line and back: `await setLine(anna.context, 'silent')` … `await setLine(anna.context, 'good')`.
//
// Which of the app's own requests is under way when a line breaks is a matter of luck. So from then on, complaints
// about the line fail no test; a browser that was never put on a bad line may have none.
import { setTimeout as wait } from 'node:timers/promises';
import type { BrowserContext, Page, Request, Route } from '@playwright/test';

/**
 * - `off`: the browser knows that there is no network.
 * - `slow`: all gets through, but listening is slower than writing, so that answers overtake each other.
 * - `silent`: the browser thinks it is online, and no request arrives.
 * - `deaf`: the same, but what is sent does arrive; only the answers are lost.
 *
 * The last three leave the app's own files alone, and streams that are open already: to silence those too, reload.
 */
export type Line = 'good' | 'off' | 'slow' | 'silent' | 'deaf';

const complaints = [
  /net::ERR_|RPC_ERROR|Could not reach Cloud Firestore backend/,
  /An unknown error occurred when fetching the script/, // The service worker's.
  /No internet connection|That didn't get through|The server could not be reached/,
  /Failed to fetch|Unable to preload CSS|network-request-failed/
];

type State = { line: Line; held: Route[]; isRouted: boolean };
const lines = new WeakMap<BrowserContext, State>();

function lineOf(context: BrowserContext): State {
  if (!lines.has(context)) lines.set(context, { line: 'good', held: [], isRouted: false });
  return lines.get(context)!;
}

export const isFaultOfLine = (context: BrowserContext, error: string) =>
  lines.has(context) && complaints.some((pattern) => pattern.test(error));

const isData = (request: Request) =>
  ['fetch', 'xhr', 'eventsource', 'ping'].includes(request.resourceType()) && !request.url().includes('/_app/');
const isListening = (request: Request) => request.method() === 'GET' && request.url().includes('/Listen/channel');

/** Only browsers know the names below `localhost`. */
export const plainAddress = (request: Request) => request.url().replace(/\/\/[^/]+\.localhost/, '//localhost');

async function carry(route: Route, state: State): Promise<void> {
  const request = route.request();
  const line = isData(request) ? state.line : 'good';
  if (line === 'slow') await wait(isListening(request) ? 2500 : 100);
  if (line !== 'silent' && line !== 'deaf') return route.fallback();
  state.held.push(route);
  if (line === 'deaf' && request.method() !== 'GET') {
    await route.fetch({ url: plainAddress(request) });
  }
}

/** Whatever hung on the former line is lost. */
export async function setLine(context: BrowserContext, line: Line): Promise<void> {
  const state = lineOf(context);
  // Only when needed: a browser whose requests are routed keeps no cache.
  if (!state.isRouted && line !== 'good' && line !== 'off') {
    state.isRouted = true;
    await context.route('**/*', (route) => carry(route, state).catch(() => {})); // The page has gone meanwhile.
  }
  state.line = line;
  await context.setOffline(line === 'off');
  await Promise.allSettled(state.held.splice(0).map((route) => route.abort('connectionreset')));
}

/** Only the requests to these addresses fail, and at once, until `page.unroute(addresses)`. */
export async function cutOff(page: Page, addresses: RegExp): Promise<void> {
  lineOf(page.context());
  await page.route(addresses, (route) => route.abort());
}

/** The same for the file of the app's code that holds this text, until `page.unrouteAll()`. */
export async function cutOffCode(page: Page, text: string): Promise<void> {
  lineOf(page.context());
  await page.route('**/version.json', (route) => route.abort()); // By this the app tells that it is the line's fault.
  await page.route('**/_app/**/*.js', async (route) => {
    const code = await (await fetch(plainAddress(route.request()))).text();
    await (code.includes(text) ? route.abort() : route.fallback());
  });
}

/** The file of the app's code that holds this text arrives so many milliseconds late. */
export const holdBackCode = (page: Page, text: string, time: number): Promise<unknown> =>
  page.route('**/_app/**/*.js', async (route) => {
    const code = await (await fetch(plainAddress(route.request()))).text();
    if (code.includes(text)) await wait(time);
    await route.fallback();
  });

// Puts a browser on a bad line and back: `await setLine(anna.context, 'silent')` … `await setLine(anna.context, 'good')`.
//
// A line that loses requests makes the browser complain: `allowErrors(...lineErrors)`.
import { setTimeout as wait } from 'node:timers/promises';
import type { BrowserContext, Request, Route } from '@playwright/test';

/**
 * - `off`: the browser knows that there is no network.
 * - `slow`: all gets through, but listening is slower than writing, so that answers overtake each other.
 * - `silent`: the browser thinks it is online, and no request arrives.
 * - `deaf`: the same, but what is sent does arrive; only the answers are lost.
 *
 * The last three leave the app's own files alone, and streams that are open already: to silence those too, reload.
 */
export type Line = 'good' | 'off' | 'slow' | 'silent' | 'deaf';

export const lineErrors = [/net::ERR_/, /Could not reach Cloud Firestore backend/];

const lines = new WeakMap<BrowserContext, { line: Line; held: Route[] }>();

const isData = (request: Request) =>
  ['fetch', 'xhr', 'eventsource', 'ping'].includes(request.resourceType()) && !request.url().includes('/_app/');
const isListening = (request: Request) => request.method() === 'GET' && request.url().includes('/Listen/channel');

/** Only browsers know the names below `localhost`. */
export const plainAddress = (request: Request) => request.url().replace(/\/\/[^/]+\.localhost/, '//localhost');

async function carry(route: Route, state: { line: Line; held: Route[] }): Promise<void> {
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
  const state = lines.get(context) ?? { line, held: [] };
  if (!lines.has(context)) {
    lines.set(context, state);
    await context.route('**/*', (route) => carry(route, state).catch(() => {})); // The page has gone meanwhile.
  }
  state.line = line;
  await context.setOffline(line === 'off');
  await Promise.allSettled(state.held.splice(0).map((route) => route.abort('connectionreset')));
}

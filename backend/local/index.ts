// The developer tools: what the backend would have sent, what the app reported, the time, and failures on demand.
// They belong to this process; no build of the app holds any of them.
import { readFile } from 'node:fs/promises';
import { longestAdvance } from '../clock.ts';
import type { Context } from '../context.ts';
import { type Handler, HttpError, readJsonValue, sendJson, textOf } from '../http.ts';

/**
 * Answers a request only when its method and path match exactly; anything else gets false and goes
 * on to the next handler.
 */
export function createTools({ outbox, reports, clock, faults, push }: Context, presence: () => unknown): Handler {
  const now = () => ({ now: clock.now().toISOString() });

  // Each result becomes the JSON reply; a tool that returns undefined, as the one for returned
  // tokens does, sends status 200 with an empty body.
  const tools: Record<string, (body: unknown) => unknown> = {
    'GET /__local/outbox': () => outbox.list(),
    'POST /__local/returned-token'(body) {
      // An empty body arrives as undefined and JSON may be null, so both end as an empty text here
      // instead of throwing.
      push.forget(textOf((body as { token?: unknown } | null)?.token));
    },
    'GET /__local/reports': () => reports.list(),
    'GET /__local/presence': presence,
    'GET /__local/clock': now,
    'POST /__local/clock'(body) {
      const { advanceMinutes } = (body ?? {}) as { advanceMinutes?: unknown };
      // 0 passes and just reads the time; -1 fails, and so does 1e999, which JSON.parse turns into
      // Infinity.
      if (typeof advanceMinutes !== 'number' || !(advanceMinutes >= 0 && advanceMinutes <= longestAdvance)) {
        throw new HttpError(
          400,
          'Send {"advanceMinutes": n}; the clock never goes back, nor more than ten years ahead.'
        );
      }
      clock.advance(advanceMinutes);
      return now();
    },
    'GET /__local/faults': () => faults.list(),
    'POST /__local/faults'(body) {
      // Throws before it changes anything, so a refused list leaves the earlier faults in force.
      faults.replace(body);
      return faults.list();
    }
  };

  return {
    async handle(request, response, { pathname }) {
      if (request.method === 'GET' && pathname === '/__local/') {
        response.writeHead(200, {
          'content-type': 'text/html; charset=utf-8',
          'cache-control': 'no-cache',
          'content-security-policy': "frame-ancestors 'none'"
        });
        // Read anew for each request, so an edited page shows without a restart.
        response.end(await readFile(new URL('page.html', import.meta.url)));
        return true;
      }
      const tool = tools[`${request.method} ${pathname}`];
      if (!tool) return false;
      return sendJson(response, 200, await tool(request.method === 'POST' ? await readJsonValue(request) : undefined));
    }
  };
}

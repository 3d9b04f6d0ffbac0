// A backend of its own for each test, in its own process, and what tests do with it from outside.
import { spawn } from 'node:child_process';
import { createInterface } from 'node:readline';
import type { Fault } from '../../backend/local/faults.ts';

export type Message = {
  at: string;
  channel: 'email' | 'sms' | 'push';
  to: string;
  text: string;
  code?: string;
  data?: unknown;
};
export type Report = { at: string; path: string; body: Record<string, unknown> };
/** A record as plain JSON. Times are ISO texts with milliseconds ("2026-04-09T17:11:47.205Z"), both ways. */
export type Fields = Record<string, unknown>;

export type Backend = Awaited<ReturnType<typeof startBackend>>;

/** Spares each start but the first the reading of the backend's TypeScript. */
const compileCache = 'node_modules/.cache/backend';

/** With a `site`, a folder made by `buildApp`, it serves that build. */
export async function startBackend(site = process.env.BUILD_FOLDER) {
  const child = spawn(process.execPath, ['--import', './tools/endWithParent.ts', 'backend/main.ts'], {
    env: {
      ...process.env,
      PORT: '0',
      LOCAL_DATA: 'memory',
      DEMO_PEOPLE: 'no',
      BUILD_FOLDER: site,
      NODE_COMPILE_CACHE: compileCache
    },
    stdio: ['ignore', 'pipe', 'inherit']
  });
  const url = await new Promise<string>((resolve, reject) => {
    const lines = createInterface(child.stdout);
    lines.on('line', (line) => {
      const ready = /^Ready: (http:\/\/[^/\s]+)/.exec(line);
      if (ready) resolve(ready[1]!);
    });
    child.on('exit', (code) => reject(new Error(`The backend ended with code ${code} before it was ready.`)));
  });

  async function request<T>(method: string, path: string, body?: unknown): Promise<T> {
    const response = await fetch(url + path, {
      method,
      body: body === undefined ? undefined : JSON.stringify(body),
      headers: { 'content-type': 'application/json' }
    });
    if (!response.ok) throw new Error(`${method} ${path}: ${response.status} ${await response.text()}`);
    return (await response.json()) as T;
  }

  return {
    url,
    request,
    outbox: () => request<Message[]>('GET', '/__local/outbox'),
    reports: () => request<Report[]>('GET', '/__local/reports'),
    /** Replaces the faults set before. */
    faults: (list: Fault[]) => request('POST', '/__local/faults', list),
    /** Records by their path ("profiles/<uid>"), read and written past all access checks. */
    documents: {
      get: (path: string) => request<Fields | null>('GET', `/__local/documents/${path}`),
      list: (collection: string) => request<(Fields & { id: string })[]>('GET', `/__local/documents/${collection}`),
      set: (path: string, fields: Fields) => request('PUT', `/__local/documents/${path}`, fields),
      /** Changes only the named fields. */
      update: (path: string, fields: Fields) => request('PATCH', `/__local/documents/${path}`, fields),
      delete: (path: string) => request('DELETE', `/__local/documents/${path}`)
    },
    async stop() {
      child.removeAllListeners('exit');
      const ended = new Promise((resolve) => child.once('exit', resolve));
      child.kill();
      await ended;
    }
  };
}

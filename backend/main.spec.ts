// @vitest-environment node
import { mkdtempSync, rmSync } from 'node:fs';
import { request as httpRequest } from 'node:http';
import { connect } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, it } from 'vitest';
import { startBackend } from './main.ts';

let folder: string;
let backend: Awaited<ReturnType<typeof startBackend>>;

const start = async (hasDemoPeople = false) => (backend = await startBackend({ port: 0, folder, hasDemoPeople }));

async function ask<T = Record<string, string>>(path: string, body?: unknown): Promise<T> {
  const response = await fetch(`http://localhost:${backend.port}${path}`, {
    method: body ? 'POST' : 'GET',
    body: body instanceof URLSearchParams ? body : JSON.stringify(body)
  });
  return response.json() as Promise<T>;
}

const identity = '/identitytoolkit.googleapis.com/v1/accounts';

beforeEach(async () => {
  folder = mkdtempSync(join(tmpdir(), 'backend-'));
  await start();
});

afterEach(async () => {
  await backend.close();
  rmSync(folder, { recursive: true });
});

it('keeps people, their sessions and its clock over a restart', { timeout: 60_000 }, async () => {
  await backend.close();
  await start(true);
  const { email, password } = backend.demoAccounts[0]!;
  const { refreshToken } = await ask(`${identity}:signInWithPassword`, { email, password });
  const { now } = await ask('/__local/clock', { advanceMinutes: 3 * 24 * 60 });
  await backend.close();
  await start(true);

  expect(backend.demoAccounts).toContainEqual(expect.objectContaining({ email, password }));
  expect(await ask(`${identity}:signInWithPassword`, { email, password })).toMatchObject({ email });
  const refreshed = await ask(
    '/securetoken.googleapis.com/v1/token',
    new URLSearchParams({ refresh_token: refreshToken! })
  );
  expect(await ask(`${identity}:lookup`, { idToken: refreshed.id_token })).toMatchObject({ users: [{ email }] });
  expect((await ask<{ now: string }>('/__local/clock')).now >= now!).toBe(true);
});

it('refuses a forged token and a code that is too old', async () => {
  const { idToken } = await ask(`${identity}:signUp`, {});
  const [header, claims, signature] = idToken!.split('.') as [string, string, string];
  const other = { ...JSON.parse(Buffer.from(claims, 'base64url').toString()), sub: 'somebody else' };
  const forged = [header, Buffer.from(JSON.stringify(other)).toString('base64url'), signature].join('.');
  for (const token of [forged, `${header}.${claims}.`, 'nonsense']) {
    expect(await ask(`${identity}:lookup`, { idToken: token })).toMatchObject({
      error: { message: 'INVALID_ID_TOKEN' }
    });
  }

  const { sessionInfo } = await ask(`${identity}:sendVerificationCode`, { phoneNumber: '+1 555 555 0100' });
  const [{ code }] = await ask<[{ code: string }]>('/__local/outbox');
  await ask('/__local/clock', { advanceMinutes: 30 });
  expect(await ask(`${identity}:signInWithPhoneNumber`, { sessionInfo, code })).toMatchObject({
    error: { message: 'SESSION_EXPIRED' }
  });
});

/** The status that a raw request gets. */
function statusOf(
  path: string,
  options: { host?: string; origin?: string; body?: string }
): Promise<number | undefined> {
  const { body, ...headers } = options;
  return new Promise((resolve, reject) => {
    httpRequest({ port: backend.port, path, method: 'POST', headers }, (response) => {
      response.resume();
      resolve(response.statusCode);
    })
      .on('error', reject)
      .end(body);
  });
}

it('answers broken and foreign requests, and lives on', async () => {
  const signUp = `${identity}:signUp`;
  expect(await statusOf(signUp, { body: '{"email":' })).toBe(400);
  expect(await statusOf(signUp, { body: '[1]' })).toBe(400);
  expect(await statusOf(signUp, { body: ' '.repeat(11 * 2 ** 20) })).toBe(413);
  expect(await statusOf(`${identity}:constructor`, { body: '{}' })).toBe(404);
  expect(await statusOf('/nowhere', {})).toBe(404);
  expect(await statusOf('/%zz', {})).toBe(400);
  expect(await statusOf('/__local/clock', { origin: 'https://example.com', body: '{"advanceMinutes":1}' })).toBe(403);
  expect(await statusOf('/__local/clock', { host: 'example.com', body: '{"advanceMinutes":1}' })).toBe(403);
  const nonsense = await new Promise<string>((resolve) => {
    connect(backend.port, '127.0.0.1')
      .once('data', (data) => resolve(data.toString()))
      .write('what is this\r\n\r\n');
  });
  expect(nonsense).toContain('400 Bad Request');
  expect(await ask('/__local/clock')).toHaveProperty('now');
});

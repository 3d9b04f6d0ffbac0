// @vitest-environment node
// What no app of ours would send, and tokens that should no longer count.
import { once } from 'node:events';
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, afterEach, beforeAll, expect, it, vi } from 'vitest';
import { WebSocket } from 'ws';
import { startBackend } from './main.ts';

type Member = { localId: string; email: string; idToken: string; refreshToken: string };

const site = mkdtempSync(join(tmpdir(), 'site-'));
let backend: Awaited<ReturnType<typeof startBackend>>;
let url: string;
let member: Member;

function post(path: string, body: unknown, headers: Record<string, string> = {}) {
  // Text and forms go out as they are and anything else as JSON, so a test can also send a body it
  // has put together by hand.
  const isRaw = typeof body === 'string' || body instanceof URLSearchParams;
  return fetch(url + path, { method: 'POST', body: isRaw ? body : JSON.stringify(body), headers });
}
const as = ({ idToken }: Member) => ({ authorization: `Bearer ${idToken}` });
const identity = (call: string, body: object) => post(`/identitytoolkit.googleapis.com/v1/accounts:${call}`, body);
const signIn = async (call: string, body: object): Promise<Member> => (await identity(call, body)).json();
const register = () => signIn('signUp', { email: `${crypto.randomUUID()}@example.com`, password: 'the first' });

const database = 'projects/p/databases/(default)';
const rest = `/v1/${database}/documents`;
const functions = '/demo-tovira/europe-west1';

/** Listens to somebody's own profile. `hear` answers all that was sent so far. */
async function listen({ idToken, localId }: Member, own: object = {}) {
  const channel = '/google.firestore.v1.Firestore/Listen/channel';
  // `own` comes last, so a test can add fields to the target or replace those given here.
  const addTarget = { targetId: 2, documents: { documents: [`${database}/documents/profiles/${localId}`] }, ...own };
  const fields = {
    headers: `Authorization:Bearer ${idToken}`,
    count: '1',
    req0___data__: JSON.stringify({ database, addTarget })
  };
  // The session exists only on the backend. Its id comes back in a header, and the later GET must
  // name it to hear anything.
  const id = (await post(channel, new URLSearchParams(fields))).headers.get('x-http-session-id');
  return async () => (await fetch(`${url}${channel}?SID=${id}&CI=1`)).text();
}

beforeAll(async () => {
  mkdirSync(join(site, 'members'));
  writeFileSync(join(site, 'members/index.html'), '');
  // Ten bytes whose value is their position, so the text of an answer shows which part of the file
  // was sent.
  writeFileSync(join(site, 'film.mp4'), '0123456789');
  backend = await startBackend({ port: 0, folder: null, site, hasDemoPeople: false });
  url = `http://127.0.0.1:${backend.port}`;
  member = await register();
});
// A test that moves `Date` moves it for the backend too, which runs in this process. Left so, the
// tokens of later tests would seem minutes older than they are.
afterEach(() => void vi.useRealTimers());
afterAll(async () => {
  await backend.close();
  rmSync(site, { recursive: true });
});

/**
 * Survives JSON, but turning it into text throws a TypeError, because its `toString` can't be
 * called. Code that puts such a field into a string without looking at its type fails on it.
 */
const noText = { toString: 1 };
/**
 * `deep(2)` gives `{"a":{"a":1}}`. It is made as text, so that nothing here has to walk thousands
 * of nested objects to write it.
 */
const deep = (levels: number) => `${'{"a":'.repeat(levels)}1${'}'.repeat(levels)}`;
const query = (own: object) => ({ structuredQuery: { from: [{ collectionId: 'routines' }], ...own } });
const write = (own: object) => ({ writes: [{ update: { name: `${database}/documents/routines/1` }, ...own }] });
const filter = (op: string) => ({ fieldFilter: { field: { fieldPath: 'a' }, op, value: { nullValue: null } } });

// An error that is no HttpError is answered with 500, so each status here shows that the request
// was dealt with on purpose. `constructor` is a name that plain objects inherit: a bare lookup
// finds a function where nothing was meant to be. 1e308 minutes are a finite number, but become
// Infinity once multiplied into milliseconds.
it.each<[string, unknown, number]>([
  [`${rest}:runAggregationQuery`, {}, 400],
  [`${rest}:runAggregationQuery`, { structuredAggregationQuery: { ...query({}), aggregations: [null] } }, 400],
  [`${rest}:runQuery`, { structuredQuery: {} }, 400],
  [`${rest}:runQuery`, query({ where: filter('constructor') }), 400],
  [`${rest}:runQuery`, query({ offset: noText }), 400],
  [`${rest}:commit`, write({ updateTransforms: [{ fieldPath: 'a', constructor: 1 }] }), 400],
  [`${rest}:commit`, write({ updateTransforms: [{ fieldPath: `${'a.'.repeat(20_000)}a`, setToServerValue: 1 }] }), 400],
  [`${rest}:constructor`, {}, 404],
  ['/google.firestore.v1.Firestore/Listen/channel', 'count=1&req0___data__=null', 400],
  [`${functions}/triggerNoteAlert`, { data: { noteText: 'Hi', seniorProfileId: noText } }, 403],
  [
    `${functions}/triggerNoteAlert`,
    { data: { noteText: 'Hi', direction: 'senior-to-caregiver', profileLinkId: noText } },
    403
  ],
  ['/api/tovira/verify-password-otp', { email: noText }, 400],
  ['/api/tovira/submit-new-password', { token: noText }, 400],
  ['/api/tovira/deactivate-account', { idToken: noText }, 401],
  ['/api/multi/send-action', deep(20_000), 400],
  ['/__local/clock', { advanceMinutes: 1e308 }, 400],
  ['/pictures/relationship/constructor.svg', {}, 200]
])('answers broken request %# to %s', async (path, body, status) => {
  // The bearer token is a valid one, so a 401 or 403 comes from the content of the request and not
  // from a missing sign-in.
  expect((await post(path, body, as(member))).status).toBe(status);
});

// With ten bytes, `7-` ends at 9, `8-99` is cut to 9, and `-2` counts from the end and starts at
// 8. `10-` starts behind the last byte, hence 416. Two spans at once are not supported and get the
// whole file.
it.each([
  ['bytes=0-1', 206, 'bytes 0-1/10', '01'],
  ['bytes=7-', 206, 'bytes 7-9/10', '789'],
  ['bytes=8-99', 206, 'bytes 8-9/10', '89'],
  ['bytes=-2', 206, 'bytes 8-9/10', '89'],
  ['bytes=10-', 416, 'bytes */10', ''],
  ['bytes=0-1,4-5', 200, null, '0123456789']
])('serves %s of a film', async (range, ...answer) => {
  const response = await fetch(`${url}/film.mp4`, { headers: { range } });
  expect([response.status, response.headers.get('content-range'), await response.text()]).toEqual(answer);
});

it("doesn't send a file again that the browser has as it is", async () => {
  const etag = (await fetch(`${url}/film.mp4`)).headers.get('etag')!;
  const askWith = async (known: string) =>
    (await fetch(`${url}/film.mp4`, { headers: { 'if-none-match': known } })).status;
  expect([await askWith(etag), await askWith('"older"')]).toEqual([304, 200]);
});

it('ignores a resume token that is no text', async () => {
  // An object with a `length` can pass for an array, and whoever reserved memory by that length
  // would fail.
  const hear = await listen(member, { resumeToken: { length: 1e15 } });
  expect(await hear()).toContain('CURRENT');
});

it.each([
  ['a deep path', 'o', '/a'.repeat(5000), '1'],
  ['a deep value', 'om', '', deep(3000)],
  ['a deep name', 'om', '', `{"${'/a'.repeat(5000)}":1}`],
  ['thousands of places', 'm', '', JSON.stringify(Array(5000).fill(1))]
])('ends a presence connection that sends %s', async (_, action, path, value) => {
  const socket = new WebSocket(`${url}/.ws`);
  await once(socket, 'open');
  socket.send(JSON.stringify({ t: 'd', d: { r: 1, a: 'auth', b: { cred: member.idToken } } }));
  // Put together as text because `value` already is JSON; stringifying the message would quote it
  // once more.
  socket.send(`{"t":"d","d":{"r":2,"a":"${action}","b":{"p":"presence/${member.localId}${path}","d":${value}}}}`);
  // 1003 is the WebSocket code for data that the receiver can't accept. The event's first argument
  // is the code.
  expect((await once(socket, 'close'))[0]).toBe(1003);
  // Nothing may be left of the write, even after the disconnect. All tests share one backend, so
  // this also needs the others to leave no presence behind.
  expect(await (await fetch(`${url}/__local/presence`)).json()).toBeNull();
});

it('takes no note of presence from a sign-in that has ended', async () => {
  // A person of its own, because the account is closed below and `member` must last for the other
  // tests.
  const { idToken, localId } = await register();
  const socket = new WebSocket(`${url}/.ws`);
  // The backend speaks first. Unless that message is awaited here, `ask` would take it for its
  // first answer.
  await once(socket, 'message');
  // Takes the next message for the answer, so questions must be asked one after the other.
  async function ask(a: string, b: object) {
    socket.send(JSON.stringify({ t: 'd', d: { r: 1, a, b } }));
    return JSON.parse(String((await once(socket, 'message'))[0])).d.b.s;
  }
  expect(await ask('auth', { cred: idToken })).toBe('ok');
  await post('/api/tovira/deactivate-account', { idToken });
  // The connection was accepted while the account still existed, so the right to write has to be
  // checked again at each write, not just at `auth`.
  expect(await ask('p', { p: `presence/${localId}`, d: true })).toBe('permission_denied');
  socket.close();
});

it('is of no use to a foreign page', async () => {
  expect((await post('/registerdevice', { deviceId: 'x' }, { origin: 'https://example.com' })).status).toBe(403);
  expect((await fetch(`${url}/__local/`)).headers.get('content-security-policy')).toBe("frame-ancestors 'none'");
  // The path decodes to `//hostile.example/../members`, which is the folder `members`, and so
  // leads to the redirect that adds a slash. With both leading slashes kept, the location would
  // send the browser to the host `hostile.example`.
  const { headers } = await fetch(`${url}//hostile.example/..%2fmembers`, { redirect: 'manual' });
  expect(headers.get('location')).toMatch(/^\/hostile/);
});

const passOn = (person: Member) => post(`${functions}/generateCustomToken`, { data: {} }, as(person));
const refresh = ({ refreshToken }: Member) =>
  post('/securetoken.googleapis.com/v1/token', new URLSearchParams({ refresh_token: refreshToken }));

/**
 * Each ending is carried out by the owner and returns its last response, which must be 200. The
 * keys become the names of the tests.
 */
const endings: Record<string, (owner: Member) => Promise<Response>> = {
  async 'a reset of the password'({ email }) {
    await post('/api/tovira/request-password-otp', { email });
    // Reads the code from the first entry of the outbox, so the message just requested has to be
    // listed there.
    const [{ code: pin }] = await (await fetch(`${url}/__local/outbox`)).json();
    const { data } = await (await post('/api/tovira/verify-password-otp', { email, pin })).json();
    return post('/api/tovira/submit-new-password', { token: data.resetToken, newPassword: 'the second' });
  },
  'a change of the password': ({ idToken }) => identity('update', { idToken, password: 'the second' }),
  // `register` signs up with a password alone, so until this moment nobody has shown that the
  // address is theirs.
  async 'the first proof of the address, by Google'({ email }) {
    const { idToken } = await (await post('/__local/google-accounts', { email })).json();
    return identity('signInWithIdp', { postBody: `providerId=google.com&id_token=${idToken}` });
  },
  'closing the account': ({ idToken }) => post('/api/tovira/deactivate-account', { idToken })
};

it.each(Object.keys(endings))('%s leaves another sign-in nothing to go on with', async (ending) => {
  const owner = await register();
  const thief = await signIn('signInWithPassword', { email: owner.email, password: 'the first' });
  // The custom token and the listener are obtained before the ending, since what was handed out
  // earlier must stop working too.
  const { token } = (await (await passOn(thief)).json()).result;
  const hear = await listen(thief);
  expect((await endings[ending]!(owner)).status).toBe(200);

  const attempts = await Promise.all([
    passOn(thief),
    refresh(thief),
    identity('update', { idToken: thief.idToken, password: 'his own' }),
    identity('signInWithCustomToken', { token }),
    post(`${rest}:batchGet`, { documents: [] }, as(thief))
  ]);
  // In the order of the attempts: calls with a bearer token get 401, those that carry their token
  // in the body get 400.
  expect(attempts.map(({ status }) => status)).toEqual([401, 400, 400, 400, 401]);

  // Only `Date` is replaced; timers and the network go on as usual. The listener is asked three
  // minutes later, after a change to the profile that it would otherwise have reported.
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 3 * 60_000 });
  await fetch(`${url}/__local/documents/profiles/${owner.localId}`, { method: 'PUT', body: '{"nickname":"News"}' });
  const heard = await hear();
  expect(heard).toContain('UNAUTHENTICATED');
  expect(heard).not.toContain('News');
});

it('keeps the device signed in that changes the password, even if a refresh overtakes the answer', async () => {
  const owner = await register();
  const renewed = await signIn('update', { idToken: owner.idToken, password: 'the second' });
  // The old refresh token still works right after the change, for the sign-in that made it. Three
  // minutes later it gets 400, and only the renewed one goes on.
  expect((await refresh(owner)).status).toBe(200);
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 3 * 60_000 });
  expect([(await refresh(owner)).status, (await refresh(renewed)).status]).toEqual([400, 200]);
});

it('makes no member of a TV, and no proof of the password of a sign-in that was passed on', async () => {
  // A sign-up without address and password does give a token, so the refusal is 403 and not 401.
  expect((await passOn(await signIn('signUp', {}))).status).toBe(403);
  const { idToken } = await signIn('signInWithCustomToken', (await (await passOn(member)).json()).result);
  // The token is brand new, yet it stems from a custom token and not from the password, and so it
  // can't set another one.
  expect(await (await identity('update', { idToken, password: 'his own' })).text()).toContain('CREDENTIAL_TOO_OLD');
});

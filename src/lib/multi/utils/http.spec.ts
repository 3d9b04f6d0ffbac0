import { get } from 'svelte/store';
import { afterEach, beforeEach, expect, test, vi, type MockInstance } from 'vitest';
import { eventBus, type ActionReport } from '../stores/eventBus.ts';
import { logs } from '../stores/log.ts';
import { decryptJson } from './decrypt.ts';
import { http } from './http.ts';

let reports: ActionReport[] = [];
let print: MockInstance;
const fetchMock = vi.fn<typeof fetch>();

beforeEach(() => {
  vi.stubGlobal('fetch', fetchMock.mockReset());
  print = vi.spyOn(console, 'error').mockReturnValue();
  const stop = eventBus.on('sendActionError', (sent) => reports.push(sent));
  return () => {
    stop();
    reports = [];
    logs.set([]);
  };
});
afterEach(() => {
  vi.unstubAllGlobals();
  vi.restoreAllMocks();
});

const address = 'https://api.test/api/thing';
const answer = (body: unknown, status = 200) =>
  new Response(typeof body === 'string' ? body : JSON.stringify(body), { status });

function setVisibility(state: DocumentVisibilityState) {
  vi.spyOn(document, 'visibilityState', 'get').mockReturnValue(state);
  document.dispatchEvent(new Event('visibilitychange'));
}

test('puts parameters into the address of a GET and into the body of a POST', async () => {
  fetchMock.mockImplementation(async () => answer({ data: [1] }));
  expect(await http('GET', address, { lag: 'US', apiBuild: '9' })).toEqual({ data: [1] });
  await http('POST', address, { a: 1 });
  expect(fetchMock.mock.calls.map(([url, options]) => [String(url), options?.body])).toEqual([
    [`${address}?lag=US&apiBuild=1`, undefined],
    [address, '{"a":1,"apiBuild":"1"}']
  ]);
});

test.for([
  ['a refusal in spite of success', () => answer({ errorDescription: 'Wrong PIN' }), 'Wrong PIN', 0],
  ['a refusal with its status', () => answer({ errorDescription: 'Wrong PIN' }, 400), 'Wrong PIN', 0],
  ['an error status', () => answer('<h1>Oops</h1>', 502), 'Request failed with status code 502', 0],
  ["a hotel network's sign-in page", () => answer('<h1>Hello</h1>'), "The server's answer could not be read.", 0],
  ['data that nobody can decrypt', () => answer({ data: 'U2FsdGVkX18=' }), /./, 0],
  ['no answer', () => Promise.reject(new TypeError('Failed to fetch')), 'The server could not be reached.', 1],
  ['silence', () => Promise.reject(new DOMException('', 'TimeoutError')), 'The server took too long to answer.', 1]
] as const)('fails once for %s, and never tells the body', async ([, respond, message, reported]) => {
  fetchMock.mockImplementation(async () => respond());
  await expect(http('POST', address, { email: 'body@b.c', newPassword: 'body' })).rejects.toThrow(message);
  expect(fetchMock).toHaveBeenCalledTimes(1);
  expect(reports).toHaveLength(reported);
  expect(get(logs)).toHaveLength(1);
  expect(JSON.stringify([reports, get(logs), print.mock.calls])).not.toContain('body');
});

test('waits for a visible page, and repeats only what got no answer while the page was hidden', async () => {
  setVisibility('hidden');
  fetchMock.mockImplementationOnce(async () => {
    setVisibility('hidden');
    throw new TypeError('Failed to fetch');
  });
  fetchMock.mockImplementationOnce(async () => {
    setVisibility('hidden');
    return answer({ errorDescription: 'Wrong PIN' });
  });
  const request = http('POST', address);
  await Promise.resolve();
  expect(fetchMock).not.toHaveBeenCalled();

  setVisibility('visible');
  await vi.waitFor(() => expect(reports.at(-1)?.command).toBe('BACKGROUND_REQUEST_RETRY'));
  expect(fetchMock).toHaveBeenCalledTimes(1);

  setVisibility('visible');
  await expect(request).rejects.toThrow('Wrong PIN');
  expect(fetchMock).toHaveBeenCalledTimes(2);
});

test('reads what openssl encrypted', async () => {
  const text = 'U2FsdGVkX1+7cNLXKGnRGC1Q5J9jZPWU2IrDYF8d40s=';
  expect(await decryptJson(text, 'abcDEF123456789')).toEqual({ a: [1, 'é'] });
});

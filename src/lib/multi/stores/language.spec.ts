/*
 * Runs the start and reload of languages against a faked service and checks which requests go out
 * and which texts remain. The fake HTTP module reads its answers and delays from `service` and
 * notes each query for texts there. Every test gets new modules, so whatever it puts into storage
 * or `service` for the start must be there before `start()`. Imports made later in the same test
 * give the same stores that `start()` used.
 */
import { get } from 'svelte/store';
import { beforeEach, expect, test, vi } from 'vitest';
import { dialogTexts } from '../texts/dialogTexts.ts';
import type { StringRecord } from '../texts/records.ts';
import { tvTexts } from '../texts/tvTexts.ts';

type Query = Record<string, string>;
const service = {
  answers: {} as Record<string, unknown>,
  delays: {} as Record<string, Promise<void>>,
  asked: [] as Query[]
};

// The factory is hoisted above the imports, which works because `service` is read only when a
// request is made.
vi.mock('../utils/http.ts', () => ({
  async http(_method: string, address: string, query: Query = {}) {
    const path = address.split('/').at(-1)!;
    // The answer is picked before the delay, so changing `service.answers` while a request is held
    // back doesn't alter that request.
    const answer = service.answers[path];
    // Noted before the delay, so that a test can see a request that is still unanswered.
    if (path === 'get-strings') service.asked.push(query);
    await service.delays[path];
    if (answer instanceof Error) throw answer;
    return { data: answer };
  }
}));

const close = 'SHARED.COMMON.BUTTON.close';
const aText = (fullKey: string, body: string, timestampId: string) => ({ fullKey, body, timestampId }) as StringRecord;
/**
 * Resolves when the start lets the page go on, which can be before the texts have arrived.
 */
const start = async () => {
  const modules = { ...(await import('./config.ts')), ...(await import('./string.ts')) };
  await (await import('./language.ts')).initializeMultiConfigStore();
  return modules;
};

beforeEach(() => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  // Stores, the once-only start promise and the marks of what is loaded live in module variables,
  // and would otherwise leak into the next test.
  vi.resetModules();
  localStorage.clear();
  service.asked = [];
  service.delays = {};
  service.answers = {
    'get-suggested-language-v2': { languageCode: 'FR', ip: '203.0.113.7', countryCode: 'FR' },
    'get-lag-versions': { stringStableVersion: '12', listStableVersion: '7' },
    'get-strings': [aText(close, 'Fermer', '20260101000000000')],
    'get-lists': []
  };
});

test.each([
  ['no suggestion', new Error('Out of order'), false],
  ['one that comes at a later start', { languageCode: 'FR' }, true]
])('the language that the user chose outlasts %s', async (_title, answer, isKnown) => {
  // Stored as JSON, hence the inner quotes.
  localStorage.setItem('multi.config.lag:v2', '"DE"');
  service.answers['get-suggested-language-v2'] = answer;
  const { lag, gotSuggestedLag } = await start();
  // A failed request leaves `gotSuggestedLag` false, so a later start asks again. An answer sets
  // it, but replaces the language only where that was still US.
  expect([get(lag), get(gotSuggestedLag)]).toEqual(['DE', isKnown]);
});

test.each([
  { visit: 'a first visit in English', stored: undefined, suggested: 'US', waits: false },
  { visit: 'a first visit in French', stored: undefined, suggested: 'FR', waits: true },
  { visit: 'a return to French', stored: 'FR', suggested: 'FR', waits: false },
  { visit: 'a return with the texts of another language', stored: 'DE', suggested: 'FR', waits: true }
])('$visit waits for the texts: $waits', async ({ stored, suggested, waits }) => {
  const { stringItems } = await import('./string.ts');
  await stringItems.loaded;
  // Set after the stored texts have loaded and before the start, which decides by these records
  // whether it must wait.
  stringItems.set(stored ? [{ ...aText(close, 'Stored', '1'), lag: stored }] : []);
  service.answers['get-suggested-language-v2'] = { languageCode: suggested };
  let answer = () => {};
  service.delays['get-strings'] = new Promise((resolve) => (answer = resolve));
  let isStarted = false;
  const starting = start().then(() => (isStarted = true));
  await vi.waitFor(() => expect(service.asked).toHaveLength(1), 15_000);
  // The request for texts is out but held back here, so a start that has finished didn't wait for
  // them.
  expect(isStarted).toBe(!waits);
  answer();
  await starting;
  // The texts arrive in the background too. The stored record is replaced because the marks still
  // say US and version 0, which makes the download a full one.
  await vi.waitFor(() => expect(get(stringItems)[0]?.body).toBe('Fermer'), 15_000);
});

test('after a full download, only changes are asked for', async () => {
  const { stringItems, getStringBody } = await start();
  service.answers['get-strings'] = [
    aText('SHARED.COMMON.BUTTON.copy', 'Copier', '20260203000000000'),
    aText(close, 'Quitter', '20260202000000000')
  ];
  const { reloadLanguage } = await import('./language.ts');
  await reloadLanguage();
  await reloadLanguage();
  // Each request carries the newest timestamp held: none at first, then that of "Fermer", then
  // that of "Copier", though "Quitter" came after it in the answer.
  expect(service.asked.map(({ lastTimestamp }) => lastTimestamp)).toEqual([
    '0',
    '20260101000000000',
    '20260203000000000'
  ]);
  // Merging by key keeps a changed text in its old place and appends new ones, so sending the same
  // two again adds nothing.
  expect(get(stringItems).map(({ body }) => body)).toEqual(['Quitter', 'Copier']);
  expect(getStringBody(close)).toBe('Quitter');
});

test('there are languages to choose from, also when the service sends lists without them', async () => {
  const colour = { id: 9001, timestampId: '1', key: 'COLOURS', lag: 'FR', body: 'Bleu', tag: 'B' };
  // Without body and tag this record is no choice, so `languages` falls back to the built-in list.
  service.answers['get-lists'] = [colour, { ...colour, id: 9002, key: 'SUPPORTED_LANGUAGES', body: '', tag: '' }];
  await start();
  const { getListItems, languages } = await import('./list.ts');
  await vi.waitFor(() => expect(getListItems('COLOURS')).toHaveLength(1), 15_000);
  expect(get(languages)).toContainEqual(expect.objectContaining({ value: 'FR', label: 'French (FR)' }));
});

test('a forced reset replaces all texts, with one request however often it is asked for', async () => {
  const { stringItems } = await start();
  service.answers['get-strings'] = [aText('SHARED.COMMON.BUTTON.copy', 'Copier', '20260203000000000')];
  const { initializeString } = await import('./language.ts');
  // The second call finds the first still running and returns at once. The one request asks from
  // "0" although nothing has changed, and its answer drops "Fermer" instead of merging.
  await Promise.all([initializeString({ forceReset: true }), initializeString({ forceReset: true })]);
  expect(service.asked.map(({ lastTimestamp }) => lastTimestamp)).toEqual(['0', '0']);
  expect(get(stringItems).map(({ body }) => body)).toEqual(['Copier']);
});

test.each([
  ['no list', 'hello'],
  ['a list of anything', [null, 'hello', { fullKey: close }, { fullKey: close, body: 5 }]]
])('a wrong answer is not kept, nor one that was stored yesterday: %s', async (_kind, answer) => {
  const { setStorageItem } = await import('../utils/storage.ts');
  await setStorageItem('multi.string.stringItems:v1', answer);
  service.answers['get-strings'] = answer;
  const { getStringBody, stringItems } = await start();
  // With no usable record left, the built-in English text answers, and a placeholder that it lacks
  // is ignored.
  expect([get(stringItems), getStringBody(close, [['[NAME]', 'Anna']])]).toEqual([[], 'Close']);

  service.answers['get-strings'] = [aText(close, 'Fermer', '20260101000000000')];
  const { reloadLanguage } = await import('./language.ts');
  await reloadLanguage();
  expect(getStringBody(close)).toBe('Fermer');
});

test.each([
  ['the network returns', () => window.dispatchEvent(new Event('online'))],
  ['it has returned unnoticed', () => vi.advanceTimersByTimeAsync(60_000)]
])('a language that was chosen on a bad line comes when %s', async (_chance, giveChance) => {
  // Faked before the start, so that the pauses between attempts, the first of ten seconds, pass
  // without real waiting.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  try {
    const { lag, getStringBody } = await start();
    const { followLanguage } = await import('./language.ts');
    const answers = service.answers;
    service.answers = Object.fromEntries(Object.keys(answers).map((path) => [path, new Error('No answer')]));
    lag.set('DE');
    await followLanguage();
    // A failed request leaves the previous language's texts in place.
    expect(getStringBody(close)).toBe('Fermer');

    // All answers return, not just the texts: the retry asks for the versions first and goes on
    // only if they come.
    service.answers = { ...answers, 'get-strings': [aText(close, 'Schließen', '20260101000000000')] };
    await giveChance();
    await vi.waitFor(() => expect(getStringBody(close)).toBe('Schließen'));
  } finally {
    vi.useRealTimers();
  }
});

test('a language without texts does not count as loaded', async () => {
  const { lag, getStringBody } = await start();
  const { reloadLanguage } = await import('./language.ts');
  service.answers['get-strings'] = [];
  lag.set('DE');
  await reloadLanguage();
  service.answers['get-strings'] = [aText(close, 'Schließen', '20260101000000000')];
  await reloadLanguage();
  // An empty answer leaves the marks on French, so the second try for German asks from "0" again.
  // Counted as loaded, it would have asked only for changes since the French texts.
  expect(service.asked.map(({ lag, lastTimestamp }) => `${lag} ${lastTimestamp}`)).toEqual(['FR 0', 'DE 0', 'DE 0']);
  expect(getStringBody(close)).toBe('Schließen');
});

test('fills in placeholders as they are, and knows every text in English', async () => {
  const { getStringBody } = await start();
  const { addBuiltInTexts } = await import('../texts/builtInTexts.ts');
  expect(getStringBody('SHARED.DIALOGS.REVIEW.title')).toBe(dialogTexts['SHARED.DIALOGS.REVIEW']!.title);
  // `language.ts` registers only the dialog and plugin error texts, so those for TV must be added
  // before the lookup.
  addBuiltInTexts(tvTexts);
  const wildcards = [
    ['[CITY_NAME]', '$& <b>'],
    ['[COUNTRY_NAME]', 'Peru'],
    ['[OTHER]', 'nothing']
  ] as const;
  expect(getStringBody('TOVIRA.TV.PAGES.OPTIONS.WEATHER.LOCATION.toast_success', wildcards)).toBe(
    'Location set to $& <b>, Peru'
  );
});

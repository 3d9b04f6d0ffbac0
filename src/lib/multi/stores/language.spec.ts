import { get } from 'svelte/store';
import { beforeEach, expect, test, vi } from 'vitest';
import type { StringRecord } from '../texts/records.ts';

type Query = Record<string, string>;
const service = { answers: {} as Record<string, unknown>, asked: [] as Query[] };

vi.mock('../utils/http.ts', () => ({
  async http(_method: string, address: string, query: Query = {}) {
    const path = address.split('/').at(-1)!;
    const answer = service.answers[path];
    if (path === 'get-strings') service.asked.push(query);
    if (answer instanceof Error) throw answer;
    return { data: answer };
  }
}));

const close = 'SHARED.COMMON.BUTTON.close';
const aText = (fullKey: string, body: string, timestampId: string) => ({ fullKey, body, timestampId }) as StringRecord;
const start = async () => {
  const modules = { ...(await import('./config.ts')), ...(await import('./string.ts')) };
  await (await import('./language.ts')).initializeMultiConfigStore();
  return modules;
};

beforeEach(() => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  vi.resetModules();
  localStorage.clear();
  service.asked = [];
  service.answers = {
    'get-suggested-language-v2': { languageCode: 'FR', ip: '203.0.113.7', countryCode: 'FR' },
    'get-lag-versions': { stringStableVersion: '12', listStableVersion: '7' },
    'get-strings': [aText(close, 'Fermer', '20260101000000000')],
    'get-lists': []
  };
});

test('a failed suggestion keeps the language that the user chose', async () => {
  localStorage.setItem('multi.config.lag:v2', '"DE"');
  service.answers['get-suggested-language-v2'] = new Error('Out of order');
  const { lag, gotSuggestedLag } = await start();
  expect([get(lag), get(gotSuggestedLag)]).toEqual(['DE', false]);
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
  expect(service.asked.map(({ lastTimestamp }) => lastTimestamp)).toEqual([
    '0',
    '20260101000000000',
    '20260203000000000'
  ]);
  expect(get(stringItems).map(({ body }) => body)).toEqual(['Quitter', 'Copier']);
  expect(getStringBody(close)).toBe('Quitter');
});

test('a language without texts does not count as loaded', async () => {
  const { lag, getStringBody } = await start();
  const { reloadLanguage } = await import('./language.ts');
  service.answers['get-strings'] = [];
  lag.set('DE');
  await reloadLanguage();
  service.answers['get-strings'] = [aText(close, 'Schließen', '20260101000000000')];
  await reloadLanguage();
  expect(service.asked.map(({ lag, lastTimestamp }) => `${lag} ${lastTimestamp}`)).toEqual(['FR 0', 'DE 0', 'DE 0']);
  expect(getStringBody(close)).toBe('Schließen');
});

test('fills in placeholders as they are, and knows every text in English', async () => {
  const { getStringBody } = await start();
  const wildcards = [
    ['[CITY_NAME]', '$& <b>'],
    ['[COUNTRY_NAME]', 'Peru'],
    ['[OTHER]', 'nothing']
  ] as const;
  expect(getStringBody('TOVIRA.TV.PAGES.OPTIONS.WEATHER.LOCATION.toast_success', wildcards)).toBe(
    'Location set to $& <b>, Peru'
  );
});

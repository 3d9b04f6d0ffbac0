// The language service: texts and lists of every language, made from the English ones that the app brings along.
import { createHash } from 'node:crypto';
import { builtInLists } from '../../src/lib/multi/texts/builtInLists.ts';
import { builtInStrings } from '../../src/lib/multi/texts/builtInStrings.ts';
import type { Endpoints } from '../http.ts';
import { recommendedApps } from './recommendedApps.ts';

type TextRecord = { timestampId: string; lag: string; body: string };

/** A visible mark in place of a translation. Codes are read by the app and stay as they are. */
const inLanguage = (lag: string, body: string) => (lag === 'US' || /^\w{0,3}$/.test(body) ? body : `[${lag}] ${body}`);

/** What changed since the caller's last time; everything for "0". */
function newSince<T extends TextRecord>(
  records: T[],
  { lag = 'US', lastTimestamp = '0' }: Record<string, unknown>
): T[] {
  return records
    .filter(({ timestampId }) => timestampId > String(lastTimestamp))
    .map((record) => ({ ...record, lag: String(lag), body: inLanguage(String(lag), record.body) }));
}

/** Another version makes every app fetch everything anew. */
const versionOf = (records: TextRecord[]) =>
  `${createHash('sha256').update(JSON.stringify(records)).digest().readUInt32BE()}`;

const suggestion = {
  languageCode: 'US',
  ip: '127.0.0.1',
  countryCode: 'US',
  metadata: { country: 'United States', regionName: '', city: '' },
  isUsDateFormat: true,
  temperatureUnit: 'fahrenheit'
};

/** What the TV's options ask for by name: the gallery marks its sharpest pictures, and there are more subreddits. */
const listsByName = [
  ...builtInLists.map((row) => {
    if (row.key !== 'TOVIRATV_WALLPAPERS' || (row.sortOrderId < 10 && row.sortOrderId !== 7)) return row;
    return { ...row, tag: `${row.sortOrderId > 116 ? '@4k' : '@8k'},${row.tag}` };
  }),
  ...['EarthPorn', 'SpacePorn', 'CityPorn', 'RoomPorn', 'wallpapers'].map((body, index) => ({
    id: 900 + index,
    timestampId: '20260131050214651',
    key: 'DREX_SUBREDDIT_OPTIONS',
    lag: 'US',
    sortOrderId: index + 1,
    body
  }))
];

export function textEndpoints(): Endpoints {
  const strings = [...builtInStrings, ...recommendedApps];
  const versions = { stringStableVersion: versionOf(strings), listStableVersion: versionOf(builtInLists) };
  let suggested = suggestion;

  return {
    'GET /api/multi/get-suggested-language-v2': () => suggested,
    // A person or a test can move the visitor to another country; an empty object brings everybody home.
    'POST /__local/language': (changes) => (suggested = { ...suggestion, ...changes }),
    'GET /api/multi/get-lag-versions': () => versions,
    'GET /api/multi/get-strings': (query) => newSince(strings, query),
    'GET /api/multi/get-lists': (query) =>
      newSince(query.listKey ? listsByName.filter(({ key }) => key === query.listKey) : builtInLists, query),
    'GET /api/multi/get-original-list': ({ key }) => ({ listItems: key === 'WP_LAGS' ? [{ us: 'us' }] : [] })
  };
}

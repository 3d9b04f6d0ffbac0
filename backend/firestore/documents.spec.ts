/*
 * Exercises the backend's document database, mostly through plain writes and queries on a new
 * Documents per test. Commits go in as plain data and come back through get, query or the
 * listeners, while value order, wire encoding and cursors are checked directly on the functions
 * that do them. The clock stands still, so a server time can be compared exactly.
 */
import { expect, it } from 'vitest';
import { openJournal } from '../journal.ts';
import {
  arrayRemove,
  arrayUnion,
  deleteField,
  type DocumentChange,
  type DocumentQuery,
  Documents,
  increment,
  serverTime
} from './documents.ts';
import { matches } from './query.ts';
import { compareValues, decodeValue, encodeValue } from './values.ts';
import { toQuery, type WireQuery } from './wire.ts';

const now = new Date('2026-03-01T08:00:00.123Z');
const openDocuments = () => new Documents(openJournal(null), { now: () => now, advance() {}, onAdvance() {} });

it('changes documents by dotted paths, merging and server values', () => {
  const documents = openDocuments();
  documents.commit([
    {
      set: 'a/1',
      data: { count: 1, list: ['x'], devices: { 'tv-1': { response: 'none', at: serverTime } }, no: undefined }
    }
  ]);
  // Both writes hit the same document, the second building on the first: count becomes 1 + 2 = 3,
  // and the union adds only y because x is already there. The merge reaches down to
  // devices.web.isOn, so tv-1 survives beside it.
  documents.commit([
    { update: 'a/1', data: { count: increment(2), list: arrayUnion('x', 'y'), 'devices.tv-1.response': 'taken' } },
    { set: 'a/1', data: { devices: { web: { isOn: true } }, old: deleteField }, merge: true }
  ]);
  expect(documents.get('a/1')).toEqual({
    count: 3,
    list: ['x', 'y'],
    devices: { 'tv-1': { response: 'taken', at: now }, web: { isOn: true } }
  });
  // An update without merge replaces the value at its path, so the empty map clears both devices.
  documents.commit([{ update: 'a/1', data: { list: arrayRemove('x'), devices: {}, count: deleteField } }]);
  expect(documents.get('a/1')).toEqual({ list: ['y'], devices: {} });
});

it('does all of a commit or nothing, and tells of it in order', () => {
  const documents = openDocuments();
  const told: string[] = [];
  documents.onCommit(([{ id, before, after }]: DocumentChange[]) => {
    told.push(`${id}: ${String(before?.n)} -> ${String(after?.n)}`);
    // Commits while a/1 is still being told. The change to a/2 has to queue, so "1 again" comes
    // before "2: undefined -> 1". The check on the id keeps a/2 from setting off another commit.
    if (id === '1' && after) documents.commit([{ set: 'a/2', data: { n: after.n } }]);
  });
  documents.onCommit(([{ id }]) => told.push(`${id} again`));
  const toldToClients: string[] = [];
  documents.store.listen(({ changes }) => toldToClients.push(changes[0]!.path));
  // The first write is valid, but must not outlast the failure of the second. Had it stayed, the
  // next commit would be told as "1: 1 -> 1".
  expect(() =>
    documents.commit([
      { set: 'a/1', data: { n: 1 } },
      { update: 'a/9', data: {} }
    ])
  ).toThrow('No document');
  documents.commit([{ set: 'a/1', data: { n: 1 } }]);
  documents.commit([{ delete: 'a/1' }]);
  expect(told).toEqual([
    '1: undefined -> 1',
    '1 again',
    '2: undefined -> 1',
    '2 again',
    '1: 1 -> undefined',
    '1 again'
  ]);
  expect(toldToClients).toEqual(['a/1', 'a/2', 'a/1']);
});

/**
 * Listed in ascending order, since the position is the expected rank; a new value must go in at
 * its place. The last two strings tell code point order from UTF-16 order, where the surrogates of
 * the second would sort first.
 */
const values = [
  null,
  false,
  true,
  NaN,
  -Infinity,
  -1,
  0,
  0.5,
  2 ** 60,
  now,
  '',
  'a',
  '\uffee',
  '\u{1f48a}',
  [],
  [1],
  [1, 2],
  {},
  { a: 1 },
  { a: 2 }
];

it('orders every two values the same way, and brings each back from the wire', () => {
  for (const [i, a] of values.entries()) {
    // Goes through real JSON text, which by itself would turn NaN and -Infinity into null.
    expect(decodeValue(JSON.parse(JSON.stringify(encodeValue(a))))).toEqual(a);
    for (const [j, b] of values.entries()) expect(Math.sign(compareValues(a, b))).toBe(Math.sign(i - j));
  }
});

const people = {
  ada: { age: 36, city: 'London', tags: ['a', 'b'], job: { title: 'poet' } },
  bob: { age: 36, city: 'Paris', tags: ['b'], job: null },
  cyd: { age: 50, city: 'London', tags: [] },
  dan: { age: '50', city: 'Rome' },
  eve: {}
};

// The ids are expected in result order. Equal values fall back to the name, in the direction of
// the sort: ada and bob are both 36, so descending gives "cyd bob ada". Comparisons stay within
// one type, which keeps dan's '50' out of the age ranges, and a missing field matches no filter or
// sort on it, hence no eve.
it.each<[DocumentQuery, string]>([
  [{}, 'ada bob cyd dan eve'],
  [{ where: [['city', '==', 'London']] }, 'ada cyd'],
  [
    {
      where: [
        ['city', '==', 'London'],
        ['age', '<', 50]
      ]
    },
    'ada'
  ],
  [{ where: [['age', '>', 36]] }, 'cyd'],
  [
    {
      where: [
        ['age', '>=', 36],
        ['age', '<=', 50]
      ],
      orderBy: ['age', 'desc']
    },
    'cyd bob ada'
  ],
  [{ where: [['city', 'in', ['Rome', 'Paris', 'Oslo']]] }, 'bob dan'],
  [{ where: [['city', 'not-in', ['Rome', 'Paris']]] }, 'ada cyd'],
  [{ where: [['city', '!=', 'London']] }, 'bob dan'],
  [{ where: [['job', '!=', 'x']] }, 'ada'],
  [{ where: [['job', '==', null]] }, 'bob'],
  [{ where: [['job.title', '==', 'poet']] }, 'ada'],
  [{ where: [['tags', 'array-contains', 'b']] }, 'ada bob'],
  [{ where: [['tags', 'array-contains-any', ['a', 'b', 'c']]] }, 'ada bob'],
  [{ orderBy: 'city' }, 'ada cyd bob dan'],
  [{ orderBy: ['city', 'desc'], limit: 3 }, 'dan bob cyd']
])('finds by %j', (query, ids) => {
  const documents = openDocuments();
  documents.commit(Object.entries(people).map(([id, data]) => ({ set: `people/${id}`, data })));
  expect(
    documents
      .query('people', query)
      .map(({ id }) => id)
      .join(' ')
  ).toBe(ids);
});

it('starts and ends a list at a cursor', () => {
  const numbers = (more: Partial<WireQuery>) => {
    const orderBy = [{ field: { fieldPath: 'n' }, direction: 'DESCENDING' }];
    const query = toQuery('projects/p/databases/(default)/documents', {
      from: [{ collectionId: 'a' }],
      orderBy,
      ...more
    });
    // The matching only filters here; the descending order comes from this list.
    return [5, 4, 3, 2, 1].filter((n) => matches({ path: `a/${n}`, fields: { n }, version: 1 }, query)).join('');
  };
  // With before set, the cursor stands ahead of its value in the sort order: a start at 4 keeps 4,
  // an end at 2 drops 2. Without it the cursor stands behind, so 4 is dropped and 2 kept.
  const at = (n: number, before: boolean) => ({ values: [{ integerValue: String(n) }], before });
  expect(numbers({ startAt: at(4, true) })).toBe('4321');
  expect(numbers({ startAt: at(4, false), endAt: at(2, false) })).toBe('32');
  expect(numbers({ endAt: at(2, true) })).toBe('543');
});

it('finds 20 of 10,000 documents at once', () => {
  const documents = openDocuments();
  // 7919 shares no factor with 10,000, so n takes each value from 0 to 9999 once, in scattered
  // order: 0, 7919, 5838. The top twenty are therefore 9999 down to 9980.
  for (let i = 0; i < 10_000; i++)
    documents.commit([{ set: `a/${i}`, data: { seniorId: 'sam', n: (i * 7919) % 10_000 } }]);
  const find = () =>
    documents.query<{ n: number }>('a', { where: [['seniorId', '==', 'sam']], orderBy: ['n', 'desc'], limit: 20 });
  expect(find().map(({ data }) => data.n)).toEqual(Array.from({ length: 20 }, (_, i) => 9999 - i));
  const times = Array.from({ length: 20 }, () => {
    const start = performance.now();
    find();
    return performance.now() - start;
  });
  // The fastest run counts, so a pause in some of the others does not fail the test.
  expect(Math.min(...times)).toBeLessThan(20);
});

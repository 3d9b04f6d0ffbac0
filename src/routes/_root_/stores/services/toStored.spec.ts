import { serverTimestamp, Timestamp } from 'firebase/firestore';
import { Timestamp as ReadTimestamp } from 'firebase/firestore/lite';
import { expect, test } from 'vitest';
import { toStored } from './toStored.ts';

const date = new Date(5000);
const time = new Timestamp(5, 0);
const throughStorage = (value: unknown): unknown => JSON.parse(JSON.stringify(value));

test.each<[string, unknown, unknown]>([
  ['a time from a single read', { measuredAt: new ReadTimestamp(5, 0) }, { measuredAt: time }],
  ['a time from storage', throughStorage({ photos: [{ createdAt: time }] }), { photos: [{ createdAt: time }] }],
  ['dates from storage', throughStorage({ specificDates: [date] }), { specificDates: [date] }],
  ['a text that looks like a date', { note: date.toISOString() }, { note: date.toISOString() }],
  ['what is undefined', { defaults: { level: undefined, title: null } }, { defaults: { title: null } }],
  ["the server's time", { updatedAt: serverTimestamp() }, { updatedAt: serverTimestamp() }]
])('%s', (_case, given, stored) => {
  expect(toStored(given, Timestamp)).toStrictEqual(stored);
});

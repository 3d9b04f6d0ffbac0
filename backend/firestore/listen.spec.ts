/*
 * Runs a Listen stream on a real store, with a reader that permits everything, and checks that
 * number 2 follows only its second document.
 */
import { expect, it } from 'vitest';
import { openJournal } from '../journal.ts';
import type { Reader } from './access.ts';
import { Documents } from './documents.ts';
import { createListening } from './listen.ts';

it('forgets a target when another one comes under its number', () => {
  const documents = new Documents(openJournal(null), { now: () => new Date(), advance() {}, onAdvance() {} });
  const reader = { mayRead: () => true, get: (path: string) => documents.store.get(path) } as unknown as Reader;
  const sent: object[] = [];
  const stream = createListening(documents.store)(reader, (message) => sent.push(message as object));
  const database = 'projects/p/databases/(default)';
  for (const id of ['1', '2']) {
    stream.receive({
      database,
      addTarget: { targetId: 2, documents: { documents: [`${database}/documents/a/${id}`] } }
    });
  }
  // Adding the targets sent messages too; emptied in place, because the stream's callback pushes
  // into this array.
  sent.length = 0;
  documents.commit([{ set: 'a/1', data: {} }]);
  expect(sent).toEqual([]);
  documents.commit([{ set: 'a/2', data: {} }]);
  // The document change and the snapshot that follows it.
  expect(sent).toHaveLength(2);
});

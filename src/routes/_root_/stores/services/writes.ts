import { assertOnline } from '#lib/multi/utils/http.ts';
import { loadFirestore, type FirestoreApi } from './backend.ts';
import type { StoredRecord } from '../records/normalizers.ts';

/*
 * The ordinary ways to write a record. Without a network they fail at once: the database would keep the write in
 * memory, answer nothing, and lose it with the page.
 */

/** Gives the new record's id, or an empty one in a build without backend. */
export async function addRecord(collectionName: string, fields: object): Promise<string> {
  const firestore = await loadFirestore();
  if (!firestore) return '';
  assertOnline();
  const { db, addDoc, collection, serverTimestamp } = firestore;
  const times = { createdAt: serverTimestamp(), updatedAt: serverTimestamp() };
  return (await addDoc(collection(db, collectionName), { ...fields, ...times })).id;
}

/** Changes only the named fields; tells whether there is a backend to write them to. */
export async function writeFields(
  collectionName: string,
  id: string,
  makeFields: (firestore: FirestoreApi) => StoredRecord
): Promise<boolean> {
  const firestore = await loadFirestore();
  if (!firestore) return false;
  assertOnline();
  const { db, doc, updateDoc } = firestore;
  await updateDoc(doc(db, collectionName, id), makeFields(firestore));
  return true;
}

/** The same for a record that knows when it was last changed. */
export async function updateRecord(collectionName: string, id: string, changes: object): Promise<void> {
  await writeFields(collectionName, id, ({ serverTimestamp }) => ({ ...changes, updatedAt: serverTimestamp() }));
}

/**
 * The same, but only while the stored record passes the check; answers whether it was written. Nobody's change in between
 * gets lost, and live lists show the change when the server has taken it, not before.
 */
export async function updateRecordIf(
  collectionName: string,
  id: string,
  isAsExpected: (stored: StoredRecord | undefined) => boolean,
  changes: object
): Promise<boolean> {
  const firestore = await loadFirestore();
  if (!firestore) return true;
  assertOnline();
  const { db, doc, runTransaction, serverTimestamp } = firestore;
  const reference = doc(db, collectionName, id);
  return runTransaction(db, async (transaction) => {
    if (!isAsExpected((await transaction.get(reference)).data())) return false;
    transaction.update(reference, { ...changes, updatedAt: serverTimestamp() });
    return true;
  });
}

/** Changes only the named fields of several records: all of them or none. */
export async function updateRecords(
  collectionName: string,
  records: ({ id: string } & Record<string, unknown>)[]
): Promise<void> {
  const firestore = await loadFirestore();
  if (!firestore) return;
  assertOnline();
  const { db, doc, serverTimestamp, writeBatch } = firestore;
  const batch = writeBatch(db);
  for (const { id, ...changes } of records) {
    batch.update(doc(db, collectionName, id), { ...changes, updatedAt: serverTimestamp() });
  }
  await batch.commit();
}

/** The database takes only so many server times in one batch. */
const batchSize = 400;

/** Marks records as deleted. After a failure on the way, calling it again deletes the rest. */
export async function softDelete(collectionName: string, ids: string[]): Promise<void> {
  const records = ids.map((id) => ({ id, isDeleted: true }));
  for (let first = 0; first < ids.length; first += batchSize) {
    await updateRecords(collectionName, records.slice(first, first + batchSize));
  }
}

import { loadFirestore } from './backend.ts';

/** The database takes only so many server times in one batch. */
const batchSize = 400;

/** Marks records as deleted. After a failure on the way, calling it again deletes the rest. */
export async function softDelete(collection: string, ids: string[]): Promise<void> {
  const firestore = await loadFirestore();
  if (!firestore) return;
  const { db, doc, serverTimestamp, writeBatch } = firestore;
  for (let first = 0; first < ids.length; first += batchSize) {
    const batch = writeBatch(db);
    for (const id of ids.slice(first, first + batchSize)) {
      batch.update(doc(db, collection, id), { isDeleted: true, updatedAt: serverTimestamp() });
    }
    await batch.commit();
  }
}

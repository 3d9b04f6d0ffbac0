import { connectFirestoreEmulator, getFirestore } from 'firebase/firestore/lite';
import { app, localHost, localPort, setUp } from './app.ts';

/*
 * The database for single reads and transactions: plain requests, none of which waits for another. The one that listens
 * keeps every record it reads in sorted trees; a long history would freeze the page for seconds. It also takes itself to
 * be offline for a moment after the network has returned, which is just when screens read again.
 */

export {
  arrayRemove,
  arrayUnion,
  collection,
  deleteField,
  doc,
  documentId,
  FieldPath,
  getDoc,
  getDocs,
  increment,
  limit,
  orderBy,
  query,
  runTransaction,
  serverTimestamp,
  startAfter,
  Timestamp,
  updateDoc,
  where
} from 'firebase/firestore/lite';

export const db = setUp(() => {
  const database = getFirestore(app!);
  if (localHost) connectFirestoreEmulator(database, localHost, localPort);
  return database;
});

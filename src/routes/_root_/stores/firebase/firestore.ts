import { connectFirestoreEmulator, getFirestore, initializeFirestore } from 'firebase/firestore';
import { isNative } from '#lib/multi/utils/native.ts';
import { app, localHost, localPort, setUp } from './app.ts';

export {
  addDoc,
  arrayRemove,
  arrayUnion,
  collection,
  deleteField,
  doc,
  getDocFromServer,
  getDocsFromServer,
  increment,
  limit,
  onSnapshot,
  orderBy,
  query,
  runTransaction,
  serverTimestamp,
  setDoc,
  startAfter,
  Timestamp,
  updateDoc,
  where,
  writeBatch
} from 'firebase/firestore';

/** Streams break in the web view of some phones, so the app polls there. */
const open = () => initializeFirestore(app!, isNative ? { experimentalForceLongPolling: true } : {});

export const db = setUp(() => {
  const database = setUp(open) ?? getFirestore(app!);
  if (localHost) connectFirestoreEmulator(database, localHost, localPort);
  return database;
});

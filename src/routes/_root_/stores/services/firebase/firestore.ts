import { connectFirestoreEmulator, getFirestore, initializeFirestore } from 'firebase/firestore';
import { isNative } from '#lib/multi/utils/native.ts';
import { app, localHost, localPort, setUp } from './app.ts';

// Nothing that writes: services/writes.ts tells why.
export {
  collection,
  doc,
  documentId,
  getDocFromServer,
  limit,
  onSnapshot,
  orderBy,
  query,
  startAfter,
  Timestamp,
  where
} from 'firebase/firestore';

/** Streams break in the web view of some phones, so the app polls there. */
const open = () => initializeFirestore(app!, isNative ? { experimentalForceLongPolling: true } : {});

/*
 * A browser keeps no more than six connections to one host, and every tab holds two of them open. So each tab calls the
 * local backend by a name of its own; browsers know that they all mean this machine.
 */
const tabHost = localHost?.endsWith('localhost') ? `${crypto.randomUUID().slice(0, 8)}.localhost` : localHost;

export const db = setUp(() => {
  const database = setUp(open) ?? getFirestore(app!);
  if (tabHost) connectFirestoreEmulator(database, tabHost, localPort);
  return database;
});

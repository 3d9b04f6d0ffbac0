import { connectDatabaseEmulator, forceWebSockets, getDatabase } from 'firebase/database';
import { app, localHost, localPort, setUp } from './app.ts';

export { onDisconnect, onValue, ref, remove, serverTimestamp, set } from 'firebase/database';

export const realtimeDb = setUp(() => {
  // A tab that was closed early leaves a mark that makes the next one start with polling, which the local backend
  // doesn't serve.
  if (localHost) forceWebSockets();
  const database = getDatabase(app!);
  if (localHost) connectDatabaseEmulator(database, localHost, localPort);
  return database;
});

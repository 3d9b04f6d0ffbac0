/*
 * Opens the client for callable functions, bound to one region; if a step throws, the handle is
 * null.
 */
import { connectFunctionsEmulator, getFunctions } from 'firebase/functions';
import { app, localHost, localPort, setUp } from './app.ts';

export { httpsCallable } from 'firebase/functions';

export const cloudFunctions = setUp(() => {
  const functions = getFunctions(app!, 'europe-west1');
  if (localHost) connectFunctionsEmulator(functions, localHost, localPort);
  return functions;
});

import * as env from '$app/env/public';
import { isToviraFlavor } from '#lib/multi/utils/build.ts';
import { delay } from '#lib/multi/utils/time.ts';
import { inTime, NoAnswerError } from './inTime.ts';

/*
 * The hosted backend's services. Their code is heavy, so it is loaded when the first record is read, never with a
 * page. A loader answers null when its service can't be used in this build; whoever gets null does nothing.
 *
 *   const firestore = await loadFirestore();
 *   if (!firestore) return;
 *   const { db, doc, onSnapshot } = firestore;
 */

export const hasBackend = isToviraFlavor && env.PUBLIC_FIREBASE_API_KEY !== '';

type Present<Module, Handle extends keyof Module> = Module & { [Key in Handle]: NonNullable<Module[Key]> };

function serviceLoader<Module, Handle extends keyof Module>(load: () => Promise<Module>, handle: Handle) {
  let loading: Promise<Module> | undefined;
  return async (): Promise<Present<Module, Handle> | null> => {
    if (!hasBackend) return null;
    loading ??= load();
    try {
      const module = await loading;
      return module[handle] ? (module as Present<Module, Handle>) : null;
    } catch (error) {
      // The network broke off while the code was being fetched: the next call asks again.
      loading = undefined;
      throw error;
    }
  };
}

/** For listening. */
export const loadFirestore = serviceLoader(() => import('./firebase/firestore.ts'), 'db');
/** For single reads and transactions. */
export const loadReads = serviceLoader(() => import('./firebase/reads.ts'), 'db');
export const loadAuth = serviceLoader(() => import('./firebase/auth.ts'), 'auth');
export const loadRealtimeDb = serviceLoader(() => import('./firebase/database.ts'), 'realtimeDb');
export const loadFunctions = serviceLoader(() => import('./firebase/functions.ts'), 'cloudFunctions');
/** Push messaging. `getMessagingInstance` throws in a browser without push. */
export const loadMessaging = serviceLoader(() => import('./firebase/messaging.ts'), 'getMessagingInstance');

/**
 * No record is asked for before the session has been read, and that takes many small steps, each of which would wait
 * for whatever the page is busy with. So they go first, for a moment.
 */
export async function letSessionSetOut(): Promise<void> {
  const reading = loadAuth().then((service) => service?.sessionUnderWay);
  await Promise.race([reading.catch(() => {}), delay(400)]); // Whoever needs the session asks for it again.
}

/** What writes are made of. */
export type FirestoreApi = NonNullable<Awaited<ReturnType<typeof loadReads>>>;
/** What questions are made of. */
export type QueryApi = Pick<
  FirestoreApi,
  'db' | 'collection' | 'doc' | 'documentId' | 'limit' | 'orderBy' | 'query' | 'startAfter' | 'Timestamp' | 'where'
>;

/**
 * Comes before a request that may be given up. The services would wait for a new token by themselves, and send the
 * request whenever it comes.
 */
export async function renewIdToken(): Promise<void> {
  const auth = (await loadAuth())?.auth;
  await auth?.authStateReady();
  await auth?.currentUser?.getIdToken().catch((error: { code?: string }) => {
    throw error.code === 'auth/network-request-failed' ? new NoAnswerError() : error;
  });
}

/** Calls a function of the backend and waits ten seconds for it at most; null when there is no backend. */
export function callCloudFunction<Result>(name: string, data: object): Promise<Result | null> {
  return inTime(async (signal) => {
    const [functions] = await Promise.all([loadFunctions(), renewIdToken()]);
    if (!functions) return null;
    signal.throwIfAborted();
    const call = functions.httpsCallable<object, Result>(functions.cloudFunctions, name);
    return (await call(data)).data;
  });
}

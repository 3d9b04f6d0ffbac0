import type { QuerySnapshot } from 'firebase/firestore';
import type { Query, QueryDocumentSnapshot, QuerySnapshot as ReadSnapshot } from 'firebase/firestore/lite';
import { timeUnits } from '#lib/multi/utils/constants.ts';
import { delay } from '#lib/multi/utils/time.ts';
import { loadFirestore, loadReads, type QueryApi } from './backend.ts';
import { inTime } from './inTime.ts';
import { onNextReconnect } from './network.ts';
import { transact } from './writes.ts';
import type { Normalized, StoredRecord } from '../records/normalizers.ts';
import { forgetAtSignOut, guardSession, rememberSession } from '../records/session.ts';

/*
 * Every read of the care data goes through here, because of one trap: without a network the database answers at once
 * that the document is missing and the list is empty. Only the server may say so. A listener therefore stays silent
 * until the server has confirmed its first answer, or has at least a document to show, and a single read fails,
 * on a silent line after ten seconds.
 *
 * Records are completed by their normaliser, and what it filled in is written back in the background.
 */

type Stop = () => void;

type Reading<Kind> = {
  /** Completes a stored record. Without it records are handed on as they are stored. */
  normalize?: (stored: StoredRecord) => Normalized<Kind>;
  /** A failed write-back; nothing is lost, the next reader tries again. */
  onWriteBackFailed?: (error: unknown, id: string) => void;
  /** The field that takes the document's id, null for none. */
  idField?: 'id' | 'deviceId' | null;
};

export type RecordSource<Kind> = Reading<Kind> & { collection: string; id: string };
/** Deleted records are left out of every list. */
export type ListSource<Kind> = Reading<Kind> & {
  query: (firestore: QueryApi) => Query;
  /** For a listener: whether it is in touch with the server. It begins without. */
  onLive?: (isLive: boolean) => void;
};

/** Write-backs run one after the other: a long list of old records must not hold up what the user does. */
let writeBacks: Promise<void> = Promise.resolve();
/** Collections that this person may read but not complete. Somebody who may will do it. */
const refused = new Set<string>();
/** The paths of the records that wait for their turn, however often they are read meanwhile. */
const waiting = new Set<string>();
forgetAtSignOut(() => {
  refused.clear();
  waiting.clear();
});

async function writeBack(collection: string, id: string, normalize: (stored: StoredRecord) => Normalized<unknown>) {
  // Somebody may have written the real value meanwhile, so only what is still missing is filled in.
  await transact(async (transaction, { db, doc }) => {
    const reference = doc(db, collection, id);
    const current = (await transaction.get(reference)).data();
    const stillMissing = current && normalize(current).updates;
    if (stillMissing) transaction.update(reference, stillMissing);
  });
}

function queueWriteBack(collection: string, id: string, { normalize, onWriteBackFailed }: Reading<unknown>): void {
  const path = `${collection}/${id}`;
  if (!normalize || !navigator.onLine || refused.has(collection) || waiting.has(path)) return;
  waiting.add(path);
  // What one person has read is not written, refused or reported in the name of the next.
  const isSameSession = rememberSession();
  writeBacks = writeBacks.then(async () => {
    try {
      if (isSameSession() && navigator.onLine && !refused.has(collection)) await writeBack(collection, id, normalize);
    } catch (error) {
      if (!isSameSession()) return;
      if ((error as { code?: string }).code === 'permission-denied') refused.add(collection);
      else onWriteBackFailed?.(error, id);
    } finally {
      waiting.delete(path);
    }
  });
}

function readRecord<Kind>(
  { id, parent }: { id: string; parent: { path: string } },
  stored: StoredRecord,
  reading: Reading<Kind>
): Kind {
  const { normalize, idField = 'id' } = reading;
  const { data, updates } = normalize?.(stored) ?? { data: stored as Kind, updates: null };
  if (updates) queueWriteBack(parent.path, id, reading);
  return idField ? { ...data, [idField]: id } : data;
}

/**
 * Starts a listener as soon as its service's code is there. The caller gets the stop function at once and may use it at
 * any time.
 */
export function whenLoaded<Service>(
  load: () => Promise<Service | null>,
  start: (service: Service) => Stop,
  onError?: (error: Error) => void
): Stop {
  let isStopped = false;
  let stop: Stop = () => {};

  const open = async () => {
    let service: Service | null;
    try {
      service = await load();
    } catch {
      if (isStopped) return;
      // The code could not be fetched. That is no answer of the service, so the caller hears nothing and keeps what it
      // has; the next chance is when the network returns.
      stop = onNextReconnect(() => void open());
      return;
    }
    try {
      if (service && !isStopped) stop = start(service);
    } catch (error) {
      onError?.(error as Error);
    }
  };
  void open();

  return () => {
    isStopped = true;
    stop();
  };
}

const pauseBetweenChecks = 5 * timeUnits.SECOND;

/** Asks the server itself whether a document is missing, until it answers or nobody wants to know any more. */
async function isReallyMissing({ collection, id }: RecordSource<unknown>, isWanted: () => boolean): Promise<boolean> {
  while (isWanted()) {
    try {
      return (await fetchRecord({ collection, id })) === null;
    } catch (error) {
      // Only what exists is refused.
      if ((error as { code?: string }).code === 'permission-denied') break;
      await delay(pauseBetweenChecks);
    }
  }
  return false;
}

/**
 * Follows one document. Null ends sign-ins and links, so it comes only when the server, asked once more, says itself
 * that the document doesn't exist: a listener's "missing" is a conclusion of the database's client.
 */
export function listenToRecord<Kind>(
  source: RecordSource<Kind>,
  onRecord: (record: Kind | null) => void,
  onError?: (error: Error) => void
): Stop {
  return whenLoaded(
    loadFirestore,
    (firestore) => {
      const reference = firestore.doc(firestore.db, source.collection, source.id);
      let lastSeen: string | undefined;
      let latest = 0;
      const report = (stored: StoredRecord | null) => {
        // The server's confirmation of what is already known is no news.
        const seen = JSON.stringify(stored);
        if (seen === lastSeen) return;
        lastSeen = seen;
        onRecord(stored && readRecord(reference, stored, source));
      };
      const stop = firestore.onSnapshot(
        reference,
        { includeMetadataChanges: true },
        async (snapshot) => {
          const number = ++latest;
          const isLatest = () => number === latest;
          if (snapshot.exists()) report(snapshot.data());
          else if (!snapshot.metadata.fromCache && (await isReallyMissing(source, isLatest)) && isLatest())
            report(null);
        },
        onError
      );
      return () => {
        latest++;
        stop();
      };
    },
    onError
  );
}

/** Follows a list. Records that didn't change stay the same objects; the snapshot serves paging. */
export function listenToList<Kind>(
  source: ListSource<Kind>,
  onRecords: (records: Kind[], snapshot: QuerySnapshot) => void,
  onError?: (error: Error) => void
): Stop {
  return whenLoaded(
    loadFirestore,
    (firestore) => {
      const records = new Map<string, Kind>();
      let isConfirmed = false;
      return firestore.onSnapshot(
        source.query(firestore),
        { includeMetadataChanges: true },
        (snapshot) => {
          source.onLive?.(!snapshot.metadata.fromCache);
          if (!isConfirmed && snapshot.metadata.fromCache) return;
          const changes = isConfirmed ? snapshot.docChanges() : snapshot.docs.map((doc) => ({ doc, type: 'added' }));
          if (isConfirmed && !changes.length) return;
          isConfirmed = true;
          for (const { doc, type } of changes) {
            const stored = doc.data();
            if (type === 'removed' || stored.isDeleted === true) records.delete(doc.id);
            else records.set(doc.id, readRecord(doc.ref, stored, source));
          }
          const inOrder = snapshot.docs.filter((doc) => records.has(doc.id)).map((doc) => records.get(doc.id)!);
          onRecords(inOrder, snapshot);
        },
        onError
      );
    },
    onError
  );
}

/** Reads a document once. Fails without a network; null only when it doesn't exist, or in a build without backend. */
export async function fetchRecord<Kind>(source: RecordSource<Kind>): Promise<Kind | null> {
  const checkSession = guardSession();
  const snapshot = await inTime(async () => {
    const reads = await loadReads();
    return reads?.getDoc(reads.doc(reads.db, source.collection, source.id));
  });
  checkSession();
  return snapshot?.exists() ? readRecord(snapshot.ref, snapshot.data(), source) : null;
}

/** The longest that a page may be busy before it looks after its user again, in milliseconds. */
const slice = 10;

/** Reads a list once; fails without a network. The snapshot serves paging and is null in a build without backend. */
export async function fetchList<Kind>(
  source: ListSource<Kind>,
  seconds?: number
): Promise<{ records: Kind[]; snapshot: ReadSnapshot | null }> {
  const checkSession = guardSession();
  const snapshot = await inTime(async () => {
    const reads = await loadReads();
    return reads?.getDocs(source.query(reads));
  }, seconds);
  if (!snapshot) return { records: [], snapshot: null };
  const records: Kind[] = [];
  let sliceStart = performance.now();
  for (const doc of snapshot.docs) {
    if (performance.now() - sliceStart > slice) {
      await delay(0);
      sliceStart = performance.now();
    }
    const stored = doc.data();
    if (stored.isDeleted !== true) records.push(readRecord(doc.ref, stored, source));
  }
  checkSession();
  return { records, snapshot };
}

/** Short, so that a silent line is told as soon as anywhere else. */
const firstPage = { size: 100, seconds: 10 };
/** So many records take their time on a slow line. */
const furtherPage = { size: 300, seconds: 20 };

/** Reads a list of any length, page by page: the answer to a long one would freeze a phone while it is unpacked. */
export async function fetchWholeList<Kind>(source: ListSource<Kind>): Promise<Kind[]> {
  const all: Kind[] = [];
  let last: QueryDocumentSnapshot | undefined;
  do {
    const { size, seconds } = last ? furtherPage : firstPage;
    const { records, snapshot } = await fetchList(
      {
        ...source,
        query: (reads) => reads.query(source.query(reads), reads.limit(size), ...(last ? [reads.startAfter(last)] : []))
      },
      seconds
    );
    all.push(...records);
    last = snapshot?.size === size ? snapshot.docs.at(-1) : undefined;
  } while (last);
  return all;
}

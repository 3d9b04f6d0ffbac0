import type { QueryDocumentSnapshot } from 'firebase/firestore/lite';
import { errorReporter } from '#lib/multi/utils/clientError.ts';
import { completeMilestone, logAnalyticsEvent } from '../services/analytics.ts';
import { caregiverNotes, hasMoreNotes } from '../records/declarations.ts';
import { emptyUnlessOffline, keepOnly } from '../services/lastKnown.ts';
import { fetchList } from '../services/listen.ts';
import { forgetAtSignOut, rememberSession } from '../records/session.ts';
import { toMillis } from '../records/times.ts';
import type { CaregiverNote } from '../records/types.ts';
import { addRecord } from '../services/writes.ts';

const clientError = errorReporter('_root_/stores/caregiverNotes');

const pageSize = 20;

let cursor: QueryDocumentSnapshot | undefined;
/** Changes with every journal that is opened: an answer for another one comes to nothing. */
let journalNumber = 0;

export function resetCaregiverNotesPaging(): void {
  cursor = undefined;
  hasMoreNotes.set(true);
}

forgetAtSignOut(resetCaregiverNotesPaging);

const fetchPage = (seniorProfileId: string, caregiverProfileId: string, after?: QueryDocumentSnapshot) =>
  fetchList<CaregiverNote>({
    query: ({ db, collection, query, where, orderBy, limit, startAfter }) =>
      query(
        collection(db, 'caregiverNotes'),
        where('seniorProfileId', '==', seniorProfileId),
        where('caregiverProfileId', '==', caregiverProfileId),
        where('isDeleted', '==', false),
        orderBy('occurredAt', 'desc'),
        ...(after ? [startAfter(after)] : []),
        limit(pageSize)
      )
  });

/** Opens a caregiver's journal about a senior: its newest entries, into `caregiverNotes`. */
export async function fetchCaregiverNotes(seniorProfileId: string, caregiverProfileId: string): Promise<void> {
  const journal = ++journalNumber;
  keepOnly(
    caregiverNotes,
    (note) => note.seniorProfileId === seniorProfileId && note.caregiverProfileId === caregiverProfileId
  );
  try {
    const { records, snapshot } = await fetchPage(seniorProfileId, caregiverProfileId);
    if (!snapshot || journal !== journalNumber) return;
    cursor = snapshot.docs.at(-1);
    hasMoreNotes.set(snapshot.size === pageSize);
    caregiverNotes.set(records);
  } catch (error) {
    clientError(error, 'fetchCaregiverNotes', undefined, { params: { seniorProfileId, caregiverProfileId } });
    if (journal !== journalNumber) return;
    emptyUnlessOffline(caregiverNotes, error);
    hasMoreNotes.set(false);
  }
}

/** Adds the next page; tells whether there may be another one. */
export async function fetchMoreCaregiverNotes(seniorProfileId: string, caregiverProfileId: string): Promise<boolean> {
  if (!cursor) {
    hasMoreNotes.set(false);
    return false;
  }
  const journal = journalNumber;
  try {
    const { records, snapshot } = await fetchPage(seniorProfileId, caregiverProfileId, cursor);
    if (!snapshot || journal !== journalNumber) return false;
    cursor = snapshot.docs.at(-1);
    const hasMore = snapshot.size === pageSize;
    hasMoreNotes.set(hasMore);
    caregiverNotes.update((notes) => [...notes, ...records]);
    return hasMore;
  } catch (error) {
    clientError(error, 'fetchMoreCaregiverNotes', undefined, { params: { seniorProfileId, caregiverProfileId } });
    return false;
  }
}

/** Stores an entry; the journal shows it at once in its place. */
export async function addCaregiverNote(note: Omit<CaregiverNote, 'id' | 'createdAt' | 'updatedAt'>): Promise<string> {
  const isSameSession = rememberSession();
  let id: string;
  try {
    id = await addRecord('caregiverNotes', note);
  } catch (error) {
    clientError(error, 'addCaregiverNote', undefined, { params: { category: note.category } });
    throw error;
  }
  if (!id || !isSameSession()) return id;
  void logAnalyticsEvent('add_notes');
  for (const member of new Set([note.seniorProfileId, note.caregiverProfileId])) void completeMilestone('AN', member);
  const now = new Date();
  const added: CaregiverNote = { ...note, id, createdAt: now, updatedAt: now };
  caregiverNotes.update((notes) => {
    const place = notes.findIndex(({ occurredAt }) => toMillis(occurredAt) <= toMillis(note.occurredAt));
    return notes.toSpliced(place < 0 ? notes.length : place, 0, added);
  });
  return id;
}

import type { QueryDocumentSnapshot } from 'firebase/firestore/lite';
import { errorReporter } from '#lib/multi/utils/clientError.ts';
import { completeMilestone, logAnalyticsEvent } from '../services/analytics.ts';
import { caregiverNotes, hasMoreNotes } from '../records/declarations.ts';
import { emptyUnlessOffline, keepOnly } from '../services/lastKnown.ts';
import { fetchList } from '../services/listen.ts';
import { forgetAtSignOut, rememberSession } from '../records/session.ts';
import { toMillis } from '../records/times.ts';
import type { CaregiverNote } from '../records/types.ts';
import { addRecord, type Draft } from '../services/writes.ts';

const clientError = errorReporter('_root_/stores/caregiverNotes');

const pageSize = 20;

let cursor: QueryDocumentSnapshot | undefined;
/** Changes with every journal that is opened: an answer for another one comes to nothing. */
let journalNumber = 0;
/** The next page, while it is on its way. */
let nextPage: Promise<boolean> | undefined;

export function resetCaregiverNotesPaging(): void {
  cursor = nextPage = undefined;
  hasMoreNotes.set(true);
}

forgetAtSignOut(resetCaregiverNotesPaging);

/** Each entry once, newest first. One that was added here with an early date comes again with a later page. */
function merge(first: CaregiverNote[], second: CaregiverNote[]): CaregiverNote[] {
  const ids = new Set(first.map(({ id }) => id));
  const all = [...first, ...second.filter(({ id }) => !ids.has(id))];
  return all.sort((one, other) => toMillis(other.occurredAt) - toMillis(one.occurredAt));
}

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

/** Opens a caregiver's journal about a senior: its newest entries, into `caregiverNotes`. False when they couldn't be read. */
export async function fetchCaregiverNotes(seniorProfileId: string, caregiverProfileId: string): Promise<boolean> {
  const journal = ++journalNumber;
  cursor = nextPage = undefined;
  keepOnly(
    caregiverNotes,
    (note) => note.seniorProfileId === seniorProfileId && note.caregiverProfileId === caregiverProfileId
  );
  try {
    const { records, snapshot } = await fetchPage(seniorProfileId, caregiverProfileId);
    if (!snapshot || journal !== journalNumber) return true;
    cursor = snapshot.docs.at(-1);
    hasMoreNotes.set(snapshot.size === pageSize);
    caregiverNotes.set(records);
    return true;
  } catch (error) {
    clientError(error, 'fetchCaregiverNotes', undefined, { params: { seniorProfileId, caregiverProfileId } });
    if (journal !== journalNumber) return true;
    emptyUnlessOffline(caregiverNotes, error);
    hasMoreNotes.set(false);
    return false;
  }
}

/** Adds the next page; tells whether there may be another one. After a failure `hasMoreNotes` stays on. */
export function fetchMoreCaregiverNotes(seniorProfileId: string, caregiverProfileId: string): Promise<boolean> {
  if (nextPage) return nextPage;
  const page = addNextPage(seniorProfileId, caregiverProfileId).finally(() => {
    if (nextPage === page) nextPage = undefined;
  });
  return (nextPage = page);
}

async function addNextPage(seniorProfileId: string, caregiverProfileId: string): Promise<boolean> {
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
    caregiverNotes.update((notes) => merge(notes, records));
    return hasMore;
  } catch (error) {
    clientError(error, 'fetchMoreCaregiverNotes', undefined, { params: { seniorProfileId, caregiverProfileId } });
    return false;
  }
}

/** Stores an entry; the journal shows it at once in its place. `draft` is the form's `createDraft()`. */
export async function addCaregiverNote(
  note: Omit<CaregiverNote, 'id' | 'createdAt' | 'updatedAt'>,
  draft: Draft
): Promise<string> {
  const isSameSession = rememberSession();
  let id: string;
  try {
    id = await addRecord('caregiverNotes', note, draft);
  } catch (error) {
    clientError(error, 'addCaregiverNote', undefined, { params: { category: note.category } });
    throw error;
  }
  if (!id || !isSameSession()) return id;
  void logAnalyticsEvent('add_notes');
  for (const member of new Set([note.seniorProfileId, note.caregiverProfileId])) void completeMilestone('AN', member);
  const now = new Date();
  const added: CaregiverNote = { ...note, id, createdAt: now, updatedAt: now };
  caregiverNotes.update((notes) => merge([added], notes));
  return id;
}

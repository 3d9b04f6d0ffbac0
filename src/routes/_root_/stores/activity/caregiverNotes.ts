import type { QueryDocumentSnapshot } from 'firebase/firestore/lite';
import { errorReporter } from '#lib/multi/utils/clientError.ts';
import { completeMilestone, logAnalyticsEvent } from '../services/analytics.ts';
import { caregiverNotes, hasMoreNotes } from '../records/declarations.ts';
import { keepOnly } from '../services/lastKnown.ts';
import { fetchList } from '../services/listen.ts';
import { forgetAtSignOut, rememberSession } from '../records/session.ts';
import { toMillis } from '../records/times.ts';
import type { CaregiverNote } from '../records/types.ts';
import { addRecord, type Draft } from '../services/writes.ts';
import { createPaging, pageSize } from './paging.ts';

const clientError = errorReporter('_root_/stores/caregiverNotes');

const paging = createPaging<QueryDocumentSnapshot>(hasMoreNotes);
/** Whose journal is open, and what was written into it since: a first page that is on its way may lack that. */
let journal: { seniorProfileId: string; added: CaregiverNote[] } | undefined;

export function resetCaregiverNotesPaging(): void {
  journal = undefined;
  paging.restart();
}

forgetAtSignOut(resetCaregiverNotesPaging);

/** Each entry once, newest first. One that was added here with an early date comes again with a later page. */
function merge(first: CaregiverNote[], second: CaregiverNote[]): CaregiverNote[] {
  const ids = new Set(first.map(({ id }) => id));
  const all = [...first, ...second.filter(({ id }) => !ids.has(id))];
  return all.sort((one, other) => toMillis(other.occurredAt) - toMillis(one.occurredAt));
}

async function fetchPage(seniorProfileId: string, caregiverProfileId: string, after?: QueryDocumentSnapshot) {
  const { records, snapshot } = await fetchList<CaregiverNote>({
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
  return { records, end: snapshot?.size === pageSize ? snapshot.docs.at(-1) : undefined };
}

/**
 * Opens a caregiver's journal about a senior: its newest entries, into `caregiverNotes`. False when they couldn't be read;
 * those that were known stay.
 */
export async function fetchCaregiverNotes(seniorProfileId: string, caregiverProfileId: string): Promise<boolean> {
  const isStillOpen = paging.restart();
  const added: CaregiverNote[] = [];
  journal = { seniorProfileId, added };
  keepOnly(
    caregiverNotes,
    (note) => note.seniorProfileId === seniorProfileId && note.caregiverProfileId === caregiverProfileId
  );
  try {
    const { records, end } = await fetchPage(seniorProfileId, caregiverProfileId);
    if (!isStillOpen()) return true;
    caregiverNotes.set(merge(records, added));
    paging.restart(end);
    return true;
  } catch (error) {
    clientError(error, 'fetchCaregiverNotes', undefined, { params: { seniorProfileId, caregiverProfileId } });
    return !isStillOpen();
  }
}

/** Adds the next page; tells whether there may be another one, or null when it couldn't be read. */
export function fetchMoreCaregiverNotes(seniorProfileId: string, caregiverProfileId: string): Promise<boolean | null> {
  return paging.addPage(
    (after) => fetchPage(seniorProfileId, caregiverProfileId, after),
    (records) => caregiverNotes.update((notes) => merge(notes, records)),
    (error) =>
      clientError(error, 'fetchMoreCaregiverNotes', undefined, { params: { seniorProfileId, caregiverProfileId } })
  );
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
  if (journal?.seniorProfileId !== note.seniorProfileId) return id;
  const now = new Date();
  const added: CaregiverNote = { ...note, id, createdAt: now, updatedAt: now };
  journal.added.push(added);
  caregiverNotes.update((notes) => merge([added], notes));
  return id;
}

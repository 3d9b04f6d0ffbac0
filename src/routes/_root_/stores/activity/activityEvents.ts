import type { QueryConstraint } from 'firebase/firestore/lite';
import { get } from 'svelte/store';
import { errorReporter } from '#lib/multi/utils/clientError.ts';
import { timeUnits } from '#lib/multi/utils/constants.ts';
import { hasBackend } from '../services/backend.ts';
import { createDraft, transact } from '../services/writes.ts';
import {
  activeActivityCategory,
  activeActivitySeniorId,
  activityEvents,
  activityEventsLoading
} from '../records/declarations.ts';
import { fetchList, listenToList, type ListSource } from '../services/listen.ts';
import { toMillis } from '../records/times.ts';
import type { ActivityEvent, Time } from '../records/types.ts';

const clientError = errorReporter('_root_/stores/activityEvents');

/** As many ids as the database takes in one question. */
const idsPerQuery = 10;
const pageSize = 20;

/** Notes that something happened. An extra: its failure never disturbs what the user did. */
export async function logActivityEvent(event: Omit<ActivityEvent, 'id' | 'createdAt'>): Promise<void> {
  try {
    if (!hasBackend) return;
    const { id } = createDraft();
    await transact(async (transaction, { db, doc, serverTimestamp }) => {
      transaction.set(doc(db, 'activityEvents', id), { ...event, createdAt: serverTimestamp() });
    });
  } catch (error) {
    console.error('[logActivityEvent] Failed:', error);
  }
}

/** Two devices often report the same thing; like events less than a minute apart show once. */
export function withoutRepeats(events: ActivityEvent[]): ActivityEvent[] {
  const kept = new Map<string, number[]>();
  return events.filter((event) => {
    const likeness = JSON.stringify([event.seniorId, event.type, event.title, event.subtitle]);
    const times = kept.get(likeness) ?? [];
    const time = toMillis(event.createdAt);
    if (times.some((other) => Math.abs(other - time) < timeUnits.MINUTE)) return false;
    kept.set(likeness, [...times, time]);
    return true;
  });
}

/** The filters are taken as they are when the question is made. */
function eventsOf(seniorIds: string[], after?: ActivityEvent): ListSource<ActivityEvent> {
  const onlySenior = get(activeActivitySeniorId);
  const category = get(activeActivityCategory);
  return {
    query: ({ db, collection, documentId, query, where, orderBy, limit, startAfter, Timestamp }) => {
      const filters: QueryConstraint[] = [
        onlySenior ? where('seniorId', '==', onlySenior) : where('seniorId', 'in', seniorIds.slice(0, idsPerQuery))
      ];
      if (category) filters.push(where('category', '==', category));
      filters.push(orderBy('createdAt', 'desc'));
      if (after) {
        // Several events of one moment are told apart by their ids.
        const { seconds, nanoseconds } = after.createdAt as Exclude<Time, Date | string>;
        filters.push(orderBy(documentId(), 'desc'), startAfter(new Timestamp(seconds, nanoseconds), after.id));
      }
      return query(collection(db, 'activityEvents'), ...filters, limit(pageSize));
    }
  };
}

let hasLoadedOnce = false;
/** The last event that was read; the next page begins after it. */
let cursor: ActivityEvent | undefined;
/** Changes with every feed: a page that was asked for another one comes to nothing. */
let feedNumber = 0;

function publish(events: ActivityEvent[]): void {
  activityEvents.set(events);
  hasLoadedOnce = true;
  activityEventsLoading.set(false);
}

/** The newest events about these seniors, live in `activityEvents`. Start it again when a filter changes. */
export function syncActivityEvents(seniorIds: string[]): () => void {
  feedNumber++;
  cursor = undefined;
  if (!seniorIds.length) {
    activityEvents.set([]);
    activityEventsLoading.set(false);
    return () => {};
  }
  if (!hasLoadedOnce) activityEventsLoading.set(true);

  const handleError = (error: Error, functionName: string, params: Record<string, unknown>) => {
    clientError(error, functionName, undefined, { params });
    activityEventsLoading.set(false);
  };

  if (get(activeActivitySeniorId) || seniorIds.length <= idsPerQuery) {
    return listenToList(
      eventsOf(seniorIds),
      (events) => {
        cursor = events.at(-1);
        publish(withoutRepeats(events));
      },
      (error) => handleError(error, 'syncActivityEvents', {})
    );
  }

  // More seniors than one question can hold: the newest events over all answers. There is no next page.
  const chunks: (ActivityEvent[] | undefined)[] = [];
  for (let first = 0; first < seniorIds.length; first += idsPerQuery) chunks.push(undefined);
  const show = (chunkIndex: number, events: ActivityEvent[]) => {
    chunks[chunkIndex] = events;
    if (chunks.includes(undefined)) return;
    const newestFirst = chunks
      .flatMap((chunk) => chunk ?? [])
      .sort((a, b) => toMillis(b.createdAt) - toMillis(a.createdAt));
    publish(withoutRepeats(newestFirst).slice(0, pageSize));
  };
  const stops = chunks.map((_, chunkIndex) =>
    listenToList(
      eventsOf(seniorIds.slice(chunkIndex * idsPerQuery)),
      (events) => show(chunkIndex, events),
      (error) => {
        handleError(error, 'syncActivityEvents.chunk', { chunkIndex });
        // The others go on without it.
        show(chunkIndex, []);
      }
    )
  );
  return () => {
    for (const stop of stops) stop();
  };
}

/** Adds the next page to the feed; tells whether there may be another one. */
export async function loadMoreActivityEvents(seniorIds: string[]): Promise<boolean> {
  if (!cursor || !seniorIds.length) return false;
  const feed = feedNumber;
  try {
    const { records } = await fetchList(eventsOf(seniorIds, cursor));
    if (!records.length || feed !== feedNumber) return false;
    cursor = records.at(-1);
    activityEvents.update((events) => withoutRepeats([...events, ...records]));
    return records.length === pageSize;
  } catch (error) {
    clientError(error, 'loadMoreActivityEvents');
    return false;
  }
}

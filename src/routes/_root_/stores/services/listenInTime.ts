import { midnightDaysAgo } from '#lib/multi/utils/days.ts';
import { inTime } from './inTime.ts';
import { fetchWholeList, listenToList, type ListSource } from './listen.ts';

/* Live lists for screens that must say so when they couldn't be read: a plain listener waits in silence. */

/** A first answer that stays away fails with a `NoAnswerError`. The listener goes on, and delivers when the line is back. */
export function listenInTime<Kind>(
  source: ListSource<Kind>,
  onRecords: (records: Kind[]) => void,
  onError: (error: Error) => void
): () => void {
  let stopWaiting = () => {};
  inTime(() => new Promise<void>((resolve) => (stopWaiting = resolve))).catch(onError);
  const stop = listenToList(
    source,
    (records) => {
      stopWaiting();
      onRecords(records);
    },
    (error) => {
      stopWaiting();
      onError(error);
    }
  );
  return () => {
    stopWaiting();
    stop();
  };
}

const liveDays = 7;

/**
 * The records of a period of any length, newest first. Those from a week ago on are live; older ones are read once, as
 * months of them in one live answer would freeze the page.
 */
export function listenToPeriod<Kind extends { id: string }>(
  between: (from: Date, to: Date) => ListSource<Kind>,
  { from, to }: { from: Date; to: Date },
  onRecords: (records: Kind[]) => void,
  onError: (error: Error) => void
): () => void {
  const border = midnightDaysAgo(liveDays);
  let recent: Kind[] | undefined = to < border ? [] : undefined;
  let older: Kind[] | undefined = from < border ? undefined : [];
  let isStopped = false;

  function deliver(): void {
    if (isStopped || !recent || !older) return;
    // A record whose time was corrected has moved over.
    const live = new Set(recent.map(({ id }) => id));
    onRecords([...recent, ...older.filter(({ id }) => !live.has(id))]);
  }

  if (!older) {
    fetchWholeList(between(from, to < border ? to : new Date(border.getTime() - 1))).then(
      (records) => {
        older = records;
        deliver();
      },
      (error: Error) => isStopped || onError(error)
    );
  }
  const handleRecent = (records: Kind[]) => {
    recent = records;
    deliver();
  };
  const stop = recent ? undefined : listenInTime(between(from < border ? border : from, to), handleRecent, onError);
  return () => {
    isStopped = true;
    stop?.();
  };
}

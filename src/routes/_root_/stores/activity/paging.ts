import { get, type Writable } from 'svelte/store';

export const pageSize = 20;

/** `end` is where the page after it begins; the last one has none. */
type Page<Kind, Place> = { records: Kind[]; end: Place | undefined };

/** Where a list that grows page by page has got to. One page is on its way at a time, and one that was overtaken is dropped. */
export function createPaging<Place>(hasMore: Writable<boolean>) {
  let place: Place | undefined;
  let listNumber = 0;
  let nextPage: Promise<boolean | null> | undefined;

  function moveTo(end: Place | undefined): void {
    place = end;
    nextPage = undefined;
    hasMore.set(end !== undefined);
  }

  /** The list was replaced, or is about to be. The result tells later whether it is still that list. */
  function restart(end?: Place): () => boolean {
    const number = ++listNumber;
    moveTo(end);
    return () => number === listNumber;
  }

  /** Tells whether there may be yet another page; null when this one couldn't be read and can be asked for again. */
  function addPage<Kind>(
    fetchPage: (after: Place) => Promise<Page<Kind, Place>>,
    add: (records: Kind[]) => void,
    report: (error: unknown) => void
  ): Promise<boolean | null> {
    if (place === undefined) {
      hasMore.set(false);
      return Promise.resolve(false);
    }
    const number = listNumber;
    return (nextPage ??= fetchPage(place).then(
      ({ records, end }) => {
        if (number === listNumber) {
          add(records);
          moveTo(end);
        }
        return get(hasMore);
      },
      (error) => {
        report(error);
        if (number !== listNumber) return get(hasMore);
        nextPage = undefined;
        return null;
      }
    ));
  }

  return { restart, addPage };
}

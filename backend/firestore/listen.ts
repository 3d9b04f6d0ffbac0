// The Listen stream: a client names documents and queries, gets their content and from then on every change.
import { randomUUID } from 'node:crypto';
import { textOf } from '../http.ts';
import { passOverBroken } from '../passOver.ts';
import { type Reader, refusal } from './access.ts';
import { toDatabaseError } from './errors.ts';
import { matches, type Query, runQuery } from './query.ts';
import { type Change, collectionOf, type Commit, type Store, type StoredDocument } from './store.ts';
import { type Interest, Watches } from './watches.ts';
import { toPaths, toQuery, toTime, toWireDocument, type WireQuery } from './wire.ts';

type ListenRequest = {
  database: string;
  addTarget?: {
    targetId: number;
    query?: { parent: string; structuredQuery: WireQuery };
    documents?: { documents: string[] };
    resumeToken?: string;
  };
  removeTarget?: number;
};

/**
 * The same object lies in its stream's #targets and in the watches shared by all streams, so both
 * must let go of it together.
 */
type Target = {
  id: number;
  interest: Interest;
  stream: ListenStream;
  /** With a limit, other documents move up and down: what the client has now. */
  window?: Map<string, StoredDocument>;
};

/** A document on its way to the client: for which targets it is a result now, and for which no longer. */
type News = { document?: StoredDocument; shownTo: number[]; hiddenFrom: number[] };

/** Marks tokens of this run: after a restart nobody knows what was deleted since. */
const run = randomUUID();

const tokenFor = (version: number) => Buffer.from(`${run} ${version}`).toString('base64');

/**
 * A token of another run gives 0, which #add treats as knowing nothing.
 */
function versionIn(token: unknown): number {
  const [madeBy, version] = Buffer.from(textOf(token), 'base64').toString().split(' ');
  return madeBy === run ? Number(version) : 0;
}

const collectionsOf = (interest: Interest) =>
  'query' in interest ? [interest.query.collection] : interest.paths.map(collectionOf);

/**
 * An offset of 0 counts as none, but a limit of 0 is a limit.
 */
const isLimited = ({ limit, offset }: Query) => limit !== undefined || !!offset;

const toWindow = (documents: StoredDocument[]) => new Map(documents.map((document) => [document.path, document]));

/** Which documents came to, changed in, or left what the target shows. */
function* changesFor(target: Target, changes: Change[], store: Store): Iterable<[string, boolean]> {
  // Takes hold of the old window before the limited case replaces it on the target; the two are
  // then compared.
  const { interest, window } = target;
  if ('paths' in interest) {
    for (const { path, after } of changes) if (interest.paths.includes(path)) yield [path, !!after];
  } else if (window) {
    // The query runs again because a commit can move in documents that it did not touch: with a
    // limit of 2 showing a and b, deleting a yields c as shown and a as hidden.
    target.window = toWindow(runQuery(store, interest.query));
    // Compares objects, not contents, so an untouched document stays silent only while the store
    // hands out the same object for it.
    for (const [path, document] of target.window) if (window.get(path) !== document) yield [path, true];
    for (const path of window.keys()) if (!target.window.has(path)) yield [path, false];
  } else {
    // Without a limit, documents cannot displace each other, so the commit's own changes suffice.
    // One that matched before and no longer does is yielded as hidden; one that matched neither
    // time is skipped.
    for (const { path, before, after } of changes) {
      if (collectionOf(path) !== interest.query.collection) continue;
      const isShown = !!after && matches(after, interest.query);
      if (isShown || (before && matches(before, interest.query))) yield [path, isShown];
    }
  }
}

/**
 * One client's stream. receive adds and removes its targets, while tell is called from the store's
 * listener after a commit; both answer through #send.
 */
class ListenStream {
  readonly #store: Store;
  readonly #watches: Watches<Target>;
  readonly #reader: Reader;
  readonly #send: (message: unknown) => void;
  readonly #targets = new Map<number, Target>();
  #database = '';

  constructor(store: Store, watches: Watches<Target>, reader: Reader, send: (message: unknown) => void) {
    this.#store = store;
    this.#watches = watches;
    this.#reader = reader;
    this.#send = send;
  }

  receive({ database, addTarget, removeTarget }: ListenRequest) {
    this.#database = textOf(database);
    if (addTarget) {
      try {
        this.#add(addTarget);
      } catch (error) {
        // Only this target is given up, with the reason; the stream and its other targets go on.
        this.#remove(addTarget.targetId, toDatabaseError(error).cause);
      }
    } else if (removeTarget !== undefined) this.#remove(removeTarget);
  }

  /**
   * The watches outlive the stream, so targets left in them would keep drawing commits to a closed
   * one.
   */
  close() {
    for (const target of this.#targets.values()) this.#watches.delete(target);
    this.#targets.clear();
  }

  #changeTarget(targetChangeType: string, targetId: number, more = {}) {
    this.#send({ targetChange: { targetChangeType, targetIds: [targetId], ...more } });
  }

  /**
   * Answers with REMOVE even for a number that is not known, as when #add failed before storing
   * its target. The cause is absent when the client itself asked.
   */
  #remove(id: number, cause?: { code: number; message: string }) {
    const target = this.#targets.get(id);
    if (target) this.#watches.delete(target);
    this.#targets.delete(id);
    this.#changeTarget('REMOVE', id, { cause });
  }

  /** Only this makes the client show what it got, all of it at once. */
  #sendSnapshot() {
    const { version } = this.#store;
    this.#send({ targetChange: { readTime: toTime(version), resumeToken: tokenFor(version) } });
  }

  #add({ targetId: id, query, documents, resumeToken }: NonNullable<ListenRequest['addTarget']>) {
    const former = this.#targets.get(id);
    // Setting the new target replaces the former in #targets only; without this the watches would
    // still report changes for it under the same number.
    if (former) this.#watches.delete(former);
    const interest: Interest = query
      ? { query: toQuery(query.parent, query.structuredQuery) }
      : { paths: toPaths(documents?.documents) };
    // This comes before the target is stored and watched, so a query that the reader refuses by
    // throwing leaves no new target behind.
    const found =
      'query' in interest
        ? this.#reader.find(interest.query)
        : interest.paths.map((path) => this.#reader.get(path)).filter((document) => !!document);
    const window = 'query' in interest && isLimited(interest.query) ? toWindow(found) : undefined;
    const target = { id, interest, stream: this, window };
    this.#targets.set(id, target);
    this.#watches.add(target);

    this.#changeTarget('ADD', id);
    const known = versionIn(resumeToken);
    // A client that comes back with version 7 gets no documents if its collections are still at 7
    // or below. If one is at 8, RESET discards what the client holds and everything is sent anew,
    // since deletions in between cannot be listed.
    if (!known || collectionsOf(interest).some((name) => this.#store.collection(name).version > known)) {
      if (resumeToken) this.#changeTarget('RESET', id);
      for (const document of found) this.#sendNews(document.path, { document, shownTo: [id], hiddenFrom: [] });
    }
    const { version } = this.#store;
    this.#changeTarget('CURRENT', id, { readTime: toTime(version), resumeToken: tokenFor(version) });
    this.#sendSnapshot();
  }

  /** Passes on what a commit changed for some of the targets. */
  tell(targets: Iterable<Target>, changes: Change[]) {
    // Gathered by path over all targets, so a document that two of them show goes out once, with
    // both numbers.
    const news = new Map<string, News>();
    for (const target of targets) {
      // Asked before anything is gathered, so a target that lost its permission gets a REMOVE and
      // none of this commit's changes.
      if (!this.#isStillAllowed(target, changes)) {
        this.#remove(target.id, refusal().cause);
        continue;
      }
      for (const [path, isShown] of changesFor(target, changes, this.#store)) {
        const item = news.get(path) ?? { document: this.#store.get(path), shownTo: [], hiddenFrom: [] };
        news.set(path, item);
        (isShown ? item.shownTo : item.hiddenFrom).push(target.id);
      }
    }
    for (const [path, item] of news) this.#sendNews(path, item);
    // A commit can concern a target and still change nothing that it shows; then the client hears
    // nothing.
    if (news.size) this.#sendSnapshot();
  }

  /**
   * A query is judged as a whole. For named documents only those in this commit are asked about,
   * in their new state.
   */
  #isStillAllowed({ interest }: Target, changes: Change[]): boolean {
    if ('query' in interest) return this.#reader.mayFind(interest.query);
    return changes.every(({ path, after }) => !interest.paths.includes(path) || this.#reader.mayRead(path, after));
  }

  #sendNews(path: string, { document, shownTo: targetIds, hiddenFrom: removedTargetIds }: News) {
    const gone = {
      document: `${this.#database}/documents/${path}`,
      removedTargetIds,
      readTime: toTime(this.#store.version)
    };
    // A document that still exists but left the results is sent with its content only if the
    // reader may see it; otherwise documentRemove names just its path. If a target shows it, tell
    // has already checked the permission.
    if (!document) this.#send({ documentDelete: gone });
    else if (targetIds.length || this.#reader.mayRead(path, document)) {
      this.#send({
        documentChange: { document: toWireDocument(this.#database, document), targetIds, removedTargetIds }
      });
    } else this.#send({ documentRemove: gone });
  }
}

/** Opens Listen streams and keeps them current. */
export function createListening(store: Store) {
  const watches = new Watches<Target>();
  store.listen(({ changes }: Commit) => {
    // A set for each stream, so a target touched by several changes of one commit is handled once,
    // with the whole list, and its limited query runs once.
    const concerned = new Map<ListenStream, Set<Target>>();
    for (const target of changes.flatMap((change) => [...watches.concerned(change)])) {
      concerned.set(target.stream, (concerned.get(target.stream) ?? new Set()).add(target));
    }
    for (const [stream, targets] of concerned) passOverBroken('a listener', () => stream.tell(targets, changes));
  });
  return (reader: Reader, send: (message: unknown) => void) => new ListenStream(store, watches, reader, send);
}

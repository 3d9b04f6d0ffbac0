// The document database for the code that runs inside the backend: plain values, no rules, no waiting. Nothing happens
// between a read and the commit that follows it in the same tick, so care logic needs no transactions.
import { randomBytes } from 'node:crypto';
import type { Clock } from '../clock.ts';
import type { Journal } from '../journal.ts';
import { type Filter, runQuery } from './query.ts';
import { type Change, collectionOf, Store, type Transform, type Write } from './store.ts';
import { transforms } from './transforms.ts';
import { type FieldPath, type Fields, ownFields, ownValue, parseFieldPath, withField } from './values.ts';

export type { Fields } from './values.ts';

/** A value that only the commit itself can know. */
class Sentinel {
  /** Nothing to apply means: remove the field. */
  readonly apply: Transform['apply'] | undefined;

  constructor(apply?: Transform['apply']) {
    this.apply = apply;
  }
}

export const serverTime = new Sentinel(transforms.serverTime);
export const deleteField = new Sentinel();
export const increment = (by: number) => new Sentinel(transforms.increment(by));
export const arrayUnion = (...values: unknown[]) => new Sentinel(transforms.union(values.map(ownValue)));
export const arrayRemove = (...values: unknown[]) => new Sentinel(transforms.remove(values.map(ownValue)));

/** Paths read `routines/1`. The sentinels above stand anywhere in `data`, but not inside lists. */
export type DocumentWrite =
  /** The whole document, or with `merge` only the fields that are named. */
  | { set: string; data: Fields; merge?: boolean }
  /** Fields by name or dotted path (`deviceDetails.tv1.response`); fails when the document is missing. */
  | { update: string; data: Fields }
  | { delete: string };

/** A missing document is undefined. What the database hands out is frozen. */
export type DocumentChange = { path: string; collection: string; id: string; before?: Fields; after?: Fields };

export type DocumentQuery = {
  where?: [field: string, op: Extract<Filter, { op: unknown }>['op'], value: unknown][];
  orderBy?: string | [field: string, direction: 'asc' | 'desc'];
  limit?: number;
};

export type Found<T> = { path: string; id: string; data: T };

const idOf = (path: string) => path.slice(path.lastIndexOf('/') + 1);

function toDocumentChange({ path, before, after }: Change): DocumentChange {
  return { path, collection: collectionOf(path), id: idOf(path), before: before?.fields, after: after?.fields };
}

function isPlain(value: unknown): value is Fields {
  return typeof value === 'object' && value !== null && Object.getPrototypeOf(value) === Object.prototype;
}

/** Turns plain data into a write of the store: fields, the paths they cover, and what only the commit can work out. */
export function toWrite(write: DocumentWrite): Write {
  if ('delete' in write) return { path: write.delete };
  const mask: FieldPath[] = [];
  const transforms: Transform[] = [];
  let fields: Fields = {};

  function withoutSentinels(value: unknown, path: FieldPath): unknown {
    if (value instanceof Sentinel) {
      if (value.apply) transforms.push({ path, apply: value.apply });
      return undefined;
    }
    if (!isPlain(value)) return value;
    return Object.fromEntries(
      Object.entries(value).map(([name, inner]) => [name, withoutSentinels(inner, [...path, name])])
    );
  }

  function put(path: FieldPath, value: unknown, merge: boolean) {
    if (value === undefined) return;
    if (merge && isPlain(value) && Object.keys(value).length) {
      for (const [name, inner] of Object.entries(value)) put([...path, name], inner, merge);
      return;
    }
    const plain = withoutSentinels(value, path);
    if (value instanceof Sentinel && value.apply) return;
    mask.push(path);
    if (plain !== undefined) fields = withField(fields, path, ownValue(plain));
  }

  if ('update' in write) {
    for (const [path, value] of Object.entries(write.data)) put(parseFieldPath(path), value, false);
    return { path: write.update, exists: true, fields, mask, transforms };
  }
  if (write.merge) {
    for (const [name, value] of Object.entries(write.data)) put([name], value, true);
    return { path: write.set, fields, mask, transforms };
  }
  return { path: write.set, fields: ownFields(withoutSentinels(write.data, []) as Fields), transforms };
}

const nameField: FieldPath = ['__name__'];

export class Documents {
  /** What serves the clients; care logic has no need of it. */
  readonly store: Store;
  readonly #listeners: ((changes: DocumentChange[]) => void)[] = [];
  readonly #untold: DocumentChange[][] = [];
  #isTelling = false;

  constructor(journal: Journal, clock: Clock) {
    this.store = new Store(journal, clock);
    this.store.react(({ changes }) => {
      this.#untold.push(changes.map(toDocumentChange));
      this.#tell();
    });
  }

  /** An id for a new document. */
  newId(): string {
    return randomBytes(15).toString('base64url').replace(/[-_]/g, 'x');
  }

  get<T = Fields>(path: string): T | undefined {
    return this.store.get(path)?.fields as T | undefined;
  }

  query<T = Fields>(collection: string, { where = [], orderBy, limit }: DocumentQuery = {}): Found<T>[] {
    const [field, direction] = typeof orderBy === 'string' ? [orderBy] : (orderBy ?? []);
    const descending = direction === 'desc';
    const found = runQuery(this.store, {
      collection,
      where: where.map(([path, op, value]) => ({ field: parseFieldPath(path), op, value })),
      orderBy: [...(field ? [{ field: parseFieldPath(field), descending }] : []), { field: nameField, descending }],
      limit
    });
    return found.map(({ path, fields }) => ({ path, id: idOf(path), data: fields as T }));
  }

  /** All of the writes or, when one of them fails, none. */
  commit(writes: DocumentWrite[]): void {
    this.store.commit(writes.map(toWrite));
  }

  /** Hears of every commit, in order; one that a listener makes is told after the current one. */
  onCommit(listener: (changes: DocumentChange[]) => void): void {
    this.#listeners.push(listener);
  }

  #tell() {
    if (this.#isTelling) return;
    this.#isTelling = true;
    for (let changes; (changes = this.#untold.shift());) {
      for (const listener of this.#listeners) {
        try {
          listener(changes);
        } catch (error) {
          console.error(error); // The commit stands, whatever the reaction to it runs into.
        }
      }
    }
    this.#isTelling = false;
  }
}

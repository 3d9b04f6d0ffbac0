// All documents in memory, with an index for every field that anybody looks for by equality, and the commits that
// change them: all of a commit or nothing, checked before anything is touched.
import type { Clock } from '../clock.ts';
import type { Journal } from '../journal.ts';
import { DatabaseError } from './errors.ts';
import {
  decodeFields,
  encodeFields,
  type FieldPath,
  type Fields,
  getField,
  type WireFields,
  withField
} from './values.ts';

export type StoredDocument = {
  readonly path: string;
  readonly fields: Fields;
  /** The commit that wrote it. Versions are microseconds since 1970 and grow with every commit. */
  readonly version: number;
};

/** A change that depends on the value before, or on the time of the commit. */
export type Transform = { path: FieldPath; apply(old: unknown, now: Date): unknown };

export type Write = {
  path: string;
  /** Missing for a deletion, and for a write that only checks its precondition. */
  fields?: Fields;
  /** Only these fields are written, and removed where `fields` lacks them. */
  mask?: FieldPath[];
  transforms?: Transform[];
  onlyCheck?: boolean;
  exists?: boolean;
  /** Refuse the commit unless the document is still of this version. */
  version?: number;
};

export type Change = { path: string; before?: StoredDocument; after?: StoredDocument };
export type Commit = { version: number; changes: Change[]; transformResults: unknown[][] };

type Entry = [version: number, ...changes: (readonly [path: string, fields: WireFields | null])[]];

/** What an index keeps of a value: texts and numbers; the elements of a list count one by one. */
function keysOf(value: unknown): readonly unknown[] {
  return (Array.isArray(value) ? value : [value]).filter((key) => typeof key === 'string' || typeof key === 'number');
}

class Collection {
  readonly documents = new Map<string, StoredDocument>();
  /** The last commit that touched it since the start. */
  version = 0;
  readonly #indexes = new Map<string, { path: FieldPath; found: Map<unknown, Set<StoredDocument>> }>();

  put(path: string, document: StoredDocument | undefined) {
    const old = this.documents.get(path);
    if (document) this.documents.set(path, document);
    else this.documents.delete(path);
    for (const { path: field, found } of this.#indexes.values()) {
      if (old) for (const key of keysOf(getField(old.fields, field))) Collection.#remove(found, key, old);
      if (document) for (const key of keysOf(getField(document.fields, field))) Collection.#add(found, key, document);
    }
  }

  /** Every document that holds the text or number in this field, or in the list there; perhaps more. */
  find(path: FieldPath, key: string | number): ReadonlySet<StoredDocument> {
    const name = JSON.stringify(path);
    let index = this.#indexes.get(name);
    if (!index) {
      this.#indexes.set(name, (index = { path, found: new Map() }));
      for (const document of this.documents.values()) {
        for (const value of keysOf(getField(document.fields, path))) Collection.#add(index.found, value, document);
      }
    }
    return index.found.get(key) ?? new Set();
  }

  static #add(found: Map<unknown, Set<StoredDocument>>, key: unknown, document: StoredDocument) {
    const documents = found.get(key);
    if (documents) documents.add(document);
    else found.set(key, new Set([document]));
  }

  static #remove(found: Map<unknown, Set<StoredDocument>>, key: unknown, document: StoredDocument) {
    const documents = found.get(key);
    documents?.delete(document);
    if (documents?.size === 0) found.delete(key);
  }
}

export function collectionOf(path: string): string {
  return path.slice(0, path.lastIndexOf('/'));
}

function checkPrecondition({ path, exists, version }: Write, document: StoredDocument | undefined) {
  if (exists && !document) throw new DatabaseError('NOT_FOUND', `No document to update: ${path}`);
  if (exists === false && document) throw new DatabaseError('ALREADY_EXISTS', `Document already exists: ${path}`);
  if (version !== undefined && version !== document?.version) {
    throw new DatabaseError('FAILED_PRECONDITION', `Somebody else changed ${path} meanwhile.`);
  }
}

function applyWrite({ fields, mask, transforms = [] }: Write, old: Fields, now: Date) {
  if (!fields) return { results: [] };
  let next = mask ? mask.reduce((result, path) => withField(result, path, getField(fields, path)), old) : fields;
  const results = transforms.map(({ path, apply }) => {
    const value = apply(getField(next, path), now);
    next = withField(next, path, value);
    return value;
  });
  return { fields: next, results };
}

export class Store {
  readonly #clock: Clock;
  readonly #collections = new Map<string, Collection>();
  readonly #append: (entry: Entry) => void;
  readonly #listeners: ((commit: Commit) => void)[] = [];
  readonly #reactions: ((commit: Commit) => void)[] = [];
  #version = 0;

  constructor(journal: Journal, clock: Clock) {
    this.#clock = clock;
    this.#append = journal.section<Entry>('documents', {
      state: () => this.#entries(),
      apply: ([version, ...changes]) => {
        this.#version = version;
        for (const [path, fields] of changes) {
          this.#put(path, fields ? { path, version, fields: decodeFields(fields) } : undefined);
        }
      }
    });
    this.#version = this.#nextVersion();
  }

  *#entries(): Iterable<Entry> {
    for (const { documents } of this.#collections.values()) {
      for (const { path, version, fields } of documents.values()) yield [version, [path, encodeFields(fields)]];
    }
    yield [this.#version];
  }

  #nextVersion(): number {
    return Math.max(this.#version + 1, this.#clock.now().getTime() * 1000);
  }

  #put(path: string, document: StoredDocument | undefined) {
    this.collection(collectionOf(path)).put(path, document);
  }

  /** That of the last commit. */
  get version(): number {
    return this.#version;
  }

  collection(name: string): Collection {
    let collection = this.#collections.get(name);
    if (!collection) this.#collections.set(name, (collection = new Collection()));
    return collection;
  }

  get(path: string): StoredDocument | undefined {
    return this.#collections.get(collectionOf(path))?.documents.get(path);
  }

  /** Hears of every commit while the store is as that commit left it, so it must not commit itself. */
  listen(listener: (commit: Commit) => void) {
    this.#listeners.push(listener);
  }

  /** Called when all listeners know of a commit, and free to make the next one. */
  react(reaction: (commit: Commit) => void) {
    this.#reactions.push(reaction);
  }

  /** `check` sees what the commit would change, and throws to refuse it; what it returns is written along with it. */
  commit(writes: Write[], check?: (changes: Change[]) => Write[]): Commit {
    const version = this.#nextVersion();
    const now = new Date(Math.floor(version / 1000));
    const changed = new Map<string, Change>();
    const prepare = (write: Write) => {
      const { path } = write;
      const change = changed.get(path) ?? { path, before: this.get(path), after: this.get(path) };
      checkPrecondition(write, change.after);
      if (write.onlyCheck) return [];
      changed.set(path, change);
      const { fields, results } = applyWrite(write, change.after?.fields ?? {}, now);
      change.after = fields && { path, version, fields };
      return results;
    };
    const transformResults = writes.map(prepare);
    check?.([...changed.values()]).forEach(prepare);
    const changes = [...changed.values()];
    this.#append([
      version,
      ...changes.map(({ path, after }) => [path, after ? encodeFields(after.fields) : null] as const)
    ]);
    this.#version = version;
    for (const { path, after } of changes) {
      this.#put(path, after);
      this.collection(collectionOf(path)).version = version;
    }
    const commit = { version, changes, transformResults };
    for (const listener of this.#listeners) listener(commit);
    for (const reaction of this.#reactions) reaction(commit);
    return commit;
  }
}

// Which documents a query means, and in which order.
import type { Store, StoredDocument } from './store.ts';
import { comparePaths, compareValues, type FieldPath, getField, kindOf, Reference } from './values.ts';

type Comparison = '==' | '!=' | '<' | '<=' | '>' | '>=' | 'in' | 'not-in' | 'array-contains' | 'array-contains-any';

export type Filter = { field: FieldPath; op: Comparison; value: unknown } | { all: Filter[] } | { any: Filter[] };

export type Order = { field: FieldPath; descending: boolean };

/** A position in the order: the values of the first so many ordered fields. */
export type Cursor = { values: unknown[]; before: boolean };

export type Query = {
  collection: string;
  where: Filter[];
  /** Ends with the document's name, so that no two documents share a place. */
  orderBy: Order[];
  startAt?: Cursor;
  endAt?: Cursor;
  offset?: number;
  limit?: number;
};

const isName = (field: FieldPath) => field.length === 1 && field[0] === '__name__';

function valueOf(document: StoredDocument, field: FieldPath): unknown {
  return isName(field) ? new Reference(document.path) : getField(document.fields, field);
}

const same = (a: unknown, b: unknown) => compareValues(a, b) === 0;

/** How a value that is there compares with the one that is asked for. */
const comparisons: Record<Comparison, (value: unknown, wanted: unknown) => boolean> = {
  '==': same,
  '!=': (value, wanted) => value !== null && !same(value, wanted),
  '<': (value, wanted) => kindOf(value) === kindOf(wanted) && compareValues(value, wanted) < 0,
  '<=': (value, wanted) => kindOf(value) === kindOf(wanted) && compareValues(value, wanted) <= 0,
  '>': (value, wanted) => kindOf(value) === kindOf(wanted) && compareValues(value, wanted) > 0,
  '>=': (value, wanted) => kindOf(value) === kindOf(wanted) && compareValues(value, wanted) >= 0,
  in: (value, wanted) => (wanted as unknown[]).some((one) => same(value, one)),
  'not-in': (value, wanted) => value !== null && !(wanted as unknown[]).some((one) => one === null || same(value, one)),
  'array-contains': (value, wanted) => Array.isArray(value) && value.some((one) => same(one, wanted)),
  'array-contains-any': (value, wanted) =>
    Array.isArray(value) && value.some((one) => (wanted as unknown[]).some((other) => same(one, other)))
};

function passes(document: StoredDocument, filter: Filter): boolean {
  if ('all' in filter) return filter.all.every((part) => passes(document, part));
  if ('any' in filter) return filter.any.some((part) => passes(document, part));
  const value = valueOf(document, filter.field);
  return value !== undefined && comparisons[filter.op](value, filter.value);
}

/** Negative when the document stands before the cursor. */
function compareWithCursor(document: StoredDocument, { values }: Cursor, orderBy: Order[]): number {
  for (const [index, value] of values.entries()) {
    const { field, descending } = orderBy[index]!;
    const result = compareValues(valueOf(document, field), value);
    if (result) return descending ? -result : result;
  }
  return 0;
}

/** Whether a document belongs to the query, its limit left aside. */
export function matches(document: StoredDocument, { where, orderBy, startAt, endAt }: Query): boolean {
  if (!where.every((filter) => passes(document, filter))) return false;
  if (orderBy.some(({ field }) => !isName(field) && getField(document.fields, field) === undefined)) return false;
  if (startAt) {
    const place = compareWithCursor(document, startAt, orderBy);
    if (startAt.before ? place < 0 : place <= 0) return false;
  }
  if (endAt) {
    const place = compareWithCursor(document, endAt, orderBy);
    if (endAt.before ? place >= 0 : place > 0) return false;
  }
  return true;
}

function compareDocuments(a: StoredDocument, b: StoredDocument, orderBy: Order[]): number {
  for (const { field, descending } of orderBy) {
    const result = isName(field)
      ? comparePaths(a.path, b.path)
      : compareValues(getField(a.fields, field), getField(b.fields, field));
    if (result) return descending ? -result : result;
  }
  return 0;
}

/** The texts that a query demands of a field: what its documents can be found by. */
export function* keysOf(query: Query): Iterable<{ field: FieldPath; keys: string[] }> {
  for (const filter of query.where.flatMap((filter) => ('all' in filter ? filter.all : filter))) {
    if (!('op' in filter) || isName(filter.field) || !/^(==|in|array-contains|array-contains-any)$/.test(filter.op))
      continue;
    const keys = [filter.value].flat();
    if (keys.every((key) => typeof key === 'string')) yield { field: filter.field, keys: [...new Set(keys)] };
  }
}

/** The fewest documents among which all results are. */
function candidates(store: Store, query: Query): Iterable<StoredDocument> {
  const collection = store.collection(query.collection);
  let fewest = { size: Infinity, found: [] as ReadonlySet<StoredDocument>[] };
  for (const { field, keys } of keysOf(query)) {
    const found = keys.map((key) => collection.find(field, key));
    const size = found.reduce((sum, documents) => sum + documents.size, 0);
    if (size < fewest.size) fewest = { size, found };
  }
  if (fewest.size === Infinity) return collection.documents.values();
  const { found } = fewest;
  return found.length === 1 ? found[0]! : new Set(found.flatMap((documents) => [...documents]));
}

export function runQuery(store: Store, query: Query): StoredDocument[] {
  const { orderBy, offset = 0, limit = Infinity } = query;
  const compare = (a: StoredDocument, b: StoredDocument) => compareDocuments(a, b, orderBy);
  const wanted = offset + limit;
  let result: StoredDocument[] = [];
  /** With a limit the list is cut now and then; what lies behind its end cannot come back. */
  let last: StoredDocument | undefined;
  for (const document of candidates(store, query)) {
    if (!matches(document, query) || (last && compare(document, last) > 0)) continue;
    result.push(document);
    if (result.length < 2 * wanted + 100) continue;
    result = result.sort(compare).slice(0, wanted);
    last = result.at(-1);
  }
  return result.sort(compare).slice(offset, wanted);
}

// The messages of the document database in their JSON form, and what they mean here.
import { DatabaseError, reading } from './errors.ts';
import type { Cursor, Filter, Order, Query } from './query.ts';
import type { Commit, StoredDocument, Transform, Write } from './store.ts';
import { transforms } from './transforms.ts';
import {
  decodeFields,
  decodeValue,
  encodeFields,
  encodeValue,
  type FieldPath,
  parseFieldPath,
  toPath,
  type WireFields,
  type WireValue
} from './values.ts';

/**
 * toFilter looks for compositeFilter first, then fieldFilter, then unaryFilter, and uses the first
 * that it finds.
 */
type WireFilter = {
  fieldFilter?: { field: WireField; op: string; value: WireValue };
  unaryFilter?: { field: WireField; op: string };
  compositeFilter?: { op: 'AND' | 'OR'; filters: WireFilter[] };
};
type WireField = { fieldPath: string };
type WireCursor = { values?: WireValue[]; before?: boolean };

export type WireQuery = {
  from: { collectionId: string; allDescendants?: boolean }[];
  where?: WireFilter;
  orderBy?: { field: WireField; direction?: string }[];
  startAt?: WireCursor;
  endAt?: WireCursor;
  offset?: number;
  limit?: number | { value: number };
};

/**
 * Next to the path there is one member, whose name is the kind of transform and whose value is its
 * operand.
 */
type WireTransform = { fieldPath: string } & { [kind: string]: unknown };

/**
 * The document is named by one of `update`, `delete` and `verify`, and which one it is decides
 * what the write does.
 */
export type WireWrite = {
  update?: { name: string; fields?: WireFields };
  delete?: string;
  verify?: string;
  updateMask?: { fieldPaths?: string[] };
  updateTransforms?: WireTransform[];
  currentDocument?: { exists?: boolean; updateTime?: string };
};

/** Clients compare times as text, so all of them have nine digits after the second. */
export function toTime(version: number): string {
  // The text is cut after the seconds because a Date holds only milliseconds; the microseconds
  // come from the version itself. Version 1234567 gives `1970-01-01T00:00:01` and then
  // `.234567000Z`.
  const seconds = new Date(version / 1000).toISOString().slice(0, 19);
  return `${seconds}.${String(version % 1e6).padStart(6, '0')}000Z`;
}

export function toVersion(time: string): number {
  // The reverse of toTime. It must give back the exact number, because the store compares versions
  // for equality. The fraction is taken apart since Date.parse would lose the microseconds:
  // `01.234567000Z` is 1000000 + 234567. A short `.5` is filled up to 500000, and digits after the
  // sixth are dropped.
  const [, seconds, fraction = ''] = /^(.*?)(?:\.(\d+))?Z$/.exec(time) ?? [];
  const version = Date.parse(`${seconds}Z`) * 1000 + Number(fraction.padEnd(6, '0').slice(0, 6));
  if (Number.isNaN(version)) throw new DatabaseError('INVALID_ARGUMENT', `${JSON.stringify(time)} is not a time.`);
  return version;
}

/** `database` is the name that the client gave: `projects/…/databases/(default)`. */
export function toWireDocument(database: string, { path, fields, version }: StoredDocument) {
  const time = toTime(version);
  return { name: `${database}/documents/${path}`, fields: encodeFields(fields), createTime: time, updateTime: time };
}

/**
 * An operator that is not listed here yields no text, and toFilter refuses it.
 */
const operators: Record<string, Extract<Filter, { op: unknown }>['op']> = {
  EQUAL: '==',
  NOT_EQUAL: '!=',
  LESS_THAN: '<',
  LESS_THAN_OR_EQUAL: '<=',
  GREATER_THAN: '>',
  GREATER_THAN_OR_EQUAL: '>=',
  IN: 'in',
  NOT_IN: 'not-in',
  ARRAY_CONTAINS: 'array-contains',
  ARRAY_CONTAINS_ANY: 'array-contains-any'
};

/** Questions that have no value of their own, as the comparisons they are. */
const unaryOperators: Record<string, { op: '==' | '!='; value: unknown }> = {
  IS_NULL: { op: '==', value: null },
  IS_NOT_NULL: { op: '!=', value: null },
  IS_NAN: { op: '==', value: NaN },
  IS_NOT_NAN: { op: '!=', value: NaN }
};

function toFilter({ fieldFilter, unaryFilter, compositeFilter }: WireFilter): Filter {
  if (compositeFilter) {
    // Groups may be nested. What comes back is { any }, { all } or a single comparison.
    const parts = compositeFilter.filters.map(toFilter);
    return compositeFilter.op === 'OR' ? { any: parts } : { all: parts };
  }
  const comparison = fieldFilter
    ? { op: operators[fieldFilter.op], value: decodeValue(fieldFilter.value) }
    : unaryOperators[unaryFilter?.op ?? ''];
  // Asks for a text and not just for any value, because a lookup by a name such as `constructor`
  // finds an inherited function.
  if (typeof comparison?.op !== 'string')
    throw new DatabaseError('INVALID_ARGUMENT', 'The query has an unknown filter.');
  const { op, value } = comparison;
  // The pattern also matches `array-contains`, through the "in" of "contains". That operator takes
  // a single value, so it is exempted by name.
  if (/in|any/.test(op) && op !== 'array-contains' && !Array.isArray(value)) {
    throw new DatabaseError('INVALID_ARGUMENT', `The filter "${op}" needs a list.`);
  }
  return { field: parseFieldPath((fieldFilter ?? unaryFilter)!.field.fieldPath), op, value };
}

function toOrder(orderBy: WireQuery['orderBy'] = []): Order[] {
  // A missing direction means ascending.
  const order = orderBy.map(({ field, direction }) => ({
    field: parseFieldPath(field.fieldPath),
    descending: direction === 'DESCENDING'
  }));
  if (order.some(({ field }) => field[0] === '__name__')) return order;
  // Documents that are equal in all the other fields still need a fixed order, so the name decides
  // last, in the direction of the field before it. Ordered by `day` descending, names descend too;
  // with no order at all, they ascend.
  return [...order, { field: ['__name__'], descending: order.at(-1)?.descending ?? false }];
}

function toCursor(cursor: WireCursor | undefined, { length }: Order[]): Cursor | undefined {
  if (!cursor) return undefined;
  const values = (cursor.values ?? []).map(decodeValue);
  // Values belong to the fields of the order by position, and may be fewer. The length includes
  // the name that toOrder adds, so a query ordered by one other field takes up to two values.
  if (values.length > length) throw new DatabaseError('INVALID_ARGUMENT', 'The cursor has more values than the order.');
  return { values, before: cursor.before ?? false };
}

function toCount(value: number | undefined): number | undefined {
  // Undefined passes through as no limit or offset, while 0 is a real one. A number sent as text
  // is refused.
  if (value === undefined || (Number.isInteger(value) && value >= 0)) return value;
  throw new DatabaseError('INVALID_ARGUMENT', 'Limit and offset are whole numbers.');
}

/**
 * The first five segments of `parent` are the root, `projects/…/databases/…/documents`. What
 * remains is put before the collection: nothing at the top, or `routines/1` and `steps` for
 * `routines/1/steps`.
 */
export const toQuery = reading((parent: string, query: WireQuery): Query => {
  const [from, ...more] = query.from ?? [];
  if (!from || more.length || from.allDescendants) {
    throw new DatabaseError('INVALID_ARGUMENT', 'A query reads exactly one collection.');
  }
  // Must come before the cursors, which are checked against the completed order.
  const orderBy = toOrder(query.orderBy);
  // All filters in the list have to hold, so an outermost { all } is replaced by its parts below.
  // Only that one level is opened; groups further inside stay as they are.
  const where = query.where ? [toFilter(query.where)] : [];
  return {
    collection: [...parent.split('/').slice(5), from.collectionId].join('/'),
    where: where.flatMap((filter) => ('all' in filter ? filter.all : filter)),
    orderBy,
    startAt: toCursor(query.startAt, orderBy),
    endAt: toCursor(query.endAt, orderBy),
    offset: toCount(query.offset),
    limit: toCount(typeof query.limit === 'object' ? query.limit.value : query.limit)
  };
});

/**
 * Takes the list in its wire form, unlike the function of the same name in values.ts. A list
 * without `values` is empty.
 */
const listOf = (content: unknown) => ((content as { values?: WireValue[] }).values ?? []).map(decodeValue);

/**
 * Operands are decoded here, when the message is read. The functions that come out run later,
 * during the commit, on the value that the field has then.
 */
const transformKinds: Record<string, (content: unknown) => Transform['apply']> = {
  setToServerValue: () => transforms.serverTime,
  increment: (content) => transforms.increment(Number(decodeValue(content as WireValue))),
  appendMissingElements: (content) => transforms.union(listOf(content)),
  removeAllFromArray: (content) => transforms.remove(listOf(content))
};

function toTransform({ fieldPath, ...other }: WireTransform): Transform {
  const [kind, content] = Object.entries(other)[0] ?? [];
  // Only own members count, or an inherited name such as `toString` would pass for a kind. A
  // missing kind and an unknown one both leave `apply` falsy.
  const apply = kind && Object.hasOwn(transformKinds, kind) && transformKinds[kind]!(content);
  if (!apply) throw new DatabaseError('INVALID_ARGUMENT', `The field ${fieldPath} has an unknown transform.`);
  return { path: parseFieldPath(fieldPath), apply };
}

function toWrite({ update, updateMask, updateTransforms, currentDocument, ...other }: WireWrite): Write {
  // No mask means that the whole document is replaced. A mask without paths is an empty list,
  // which leaves the old fields alone apart from the transforms.
  const paths: FieldPath[] | undefined = updateMask && (updateMask.fieldPaths ?? []).map(parseFieldPath);
  // The store takes missing `fields` for a deletion, unless `onlyCheck` is set. An update that
  // brings no fields must therefore become an empty map, which decodeFields sees to. If none of
  // the three names is given, toPath throws.
  return {
    path: toPath(update?.name ?? other.delete ?? other.verify),
    fields: update && decodeFields(update.fields),
    mask: paths,
    transforms: updateTransforms?.map(toTransform),
    onlyCheck: other.verify !== undefined,
    exists: currentDocument?.exists,
    version: currentDocument?.updateTime === undefined ? undefined : toVersion(currentDocument.updateTime)
  };
}

/**
 * The order is kept, since a later write to the same document builds on the earlier one and
 * results are matched by position.
 */
export const toWrites = reading((writes: WireWrite[] = []): Write[] => writes.map(toWrite));

export const toPaths = reading((names: string[] = []): string[] => names.map(toPath));

export function toWireResult({ version, transformResults }: Commit) {
  const updateTime = toTime(version);
  // One entry for each write that the client sent, in the same order; deletions and mere checks
  // have an empty list. All share one time, because a commit has a single version.
  return {
    writeResults: transformResults.map((results) => ({ updateTime, transformResults: results.map(encodeValue) })),
    commitTime: updateTime
  };
}

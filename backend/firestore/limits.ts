// What the hosted database refuses is refused here too, so that nothing passes the tests and fails in production.
import indexFile from '../../firestore.indexes.json' with { type: 'json' };
import { DatabaseError, reading } from './errors.ts';
import type { Filter, Query } from './query.ts';
import type { Change } from './store.ts';
import { isMap } from './values.ts';

const mostBytes = 2 ** 20;
const mostLevels = 20;
const mostAlternatives = 30;

const invalid = (message: string) => new DatabaseError('INVALID_ARGUMENT', message);
const sum = (numbers: number[]) => numbers.reduce((total, one) => total + one, 0);

/** In bytes, as the hosted database counts them. */
function sizeOf(value: unknown, level = 0): number {
  // Counted in UTF-8 bytes, not characters: "abc" makes 4 and "é" makes 3.
  if (typeof value === 'string') return Buffer.byteLength(value) + 1;
  if (value === null || typeof value === 'boolean') return 1;
  if (typeof value !== 'object' || value instanceof Date) return 8;
  // Plain values have returned above, so only a map or list at level 21 fails; the record's fields
  // are level 0.
  if (level > mostLevels) throw invalid(`A record has at most ${mostLevels} levels.`);
  // A map's names count as texts beside their values, so { a: 1 } makes 2 + 8 = 10; a list counts
  // its values only.
  const parts = isMap(value) ? Object.entries(value).flat() : Object.values(value);
  return sum(parts.map((part) => sizeOf(part, level + 1)));
}

/**
 * A deletion has no after and passes. Exactly 1,048,576 bytes still pass.
 */
export function checkSize({ path, after }: Change): void {
  if (after && sizeOf(path) + sizeOf(after.fields) + 48 > mostBytes) throw invalid(`${path} is larger than 1 MiB.`);
}

type Comparison = Extract<Filter, { op: unknown }>;

/** A filter as the plain "and"s of which one must hold; each value of a list makes one. */
function alternativesOf(filter: Filter): Comparison[][] {
  // Checked at every step and not only at the end, so a product is cut off after at most 30 × 30
  // combinations. An empty "in" list or "any" fails here too.
  const few = (alternatives: Comparison[][]) => {
    if (alternatives.length && alternatives.length <= mostAlternatives) return alternatives;
    throw invalid(`A query has 1 to ${mostAlternatives} alternatives.`);
  };
  if ('any' in filter) return few(filter.any.flatMap(alternativesOf));
  if ('all' in filter) {
    // Multiplies the parts: two values for a and three for b make 6 alternatives. The start is one
    // empty alternative, so a query without filters still has its order checked.
    return filter.all
      .map(alternativesOf)
      .reduce((left, right) => few(left.flatMap((one) => right.map((other) => [...one, ...other]))), [[]]);
  }
  const isChoice = filter.op === 'in' || filter.op === 'array-contains-any';
  // The copies keep the whole list, because they serve only to be counted and the index check
  // looks at field and operator alone.
  return isChoice ? few((filter.value as unknown[]).map(() => [filter])) : [[filter]];
}

const isInList = ({ op }: Comparison) => op.startsWith('array-contains');
const isExact = (comparison: Comparison) => isInList(comparison) || ['==', 'in'].includes(comparison.op);

const indexes = indexFile.indexes.map(({ collectionGroup, fields }) => ({
  collection: collectionGroup,
  fields: fields.map(({ fieldPath, order }) => ({ name: fieldPath, descending: order === 'DESCENDING' }))
}));

/** Every single field has an index by itself, and indexes that end in the same order can be joined. */
function hasIndex({ collection, orderBy }: Query, comparisons: Comparison[]): boolean {
  const nameOf = ({ field }: { field: readonly string[] }) => field.join('.');
  const exact = new Set(comparisons.filter(isExact).map(nameOf));
  // A field with "==" has one value in all results, so ordering by it changes nothing and needs no
  // index. "in" allows several values and does not count.
  const fixed = comparisons.filter(({ op }) => op === '==').map(nameOf);
  const order = new Map(orderBy.map((one) => [nameOf(one), one.descending]));
  // A range is read in the order of its field, asked for or not.
  for (const name of comparisons.filter((one) => !isExact(one)).map(nameOf)) {
    // orderBy ends with the document's name, so there is a last direction to take over.
    if (!order.has(name)) order.set(name, orderBy.at(-1)!.descending);
  }
  for (const name of [...fixed, '__name__']) order.delete(name);
  for (const name of [...order.keys(), '__name__']) exact.delete(name);
  // Equalities alone, or one ordered field alone, need no entry in the index file. Past this line
  // order.size is at least 1, which the negative slices below rely on.
  if (!order.size || (order.size === 1 && !exact.size)) return true;

  // Compared as text, so name and descending must stand in the same sequence here as in indexes.
  const wanted = JSON.stringify([...order].map(([name, descending]) => ({ name, descending })));
  // For a == 1 and b == 2 ordered by c, the indexes (a, c) and (b, c) leave the beginnings [a] and
  // [b], which together cover both filters. An index that begins with an unfiltered field drops
  // out.
  const beginnings = indexes
    .filter((index) => index.collection === collection && JSON.stringify(index.fields.slice(-order.size)) === wanted)
    .map(({ fields }) => fields.slice(0, -order.size).map(({ name }) => name))
    .filter((names) => names.every((name) => exact.has(name)));
  // The first condition matters when no exact field is left: without any fitting index, 0 === 0
  // would pass.
  return beginnings.length > 0 && new Set(beginnings.flat()).size === exact.size;
}

/**
 * The wrapper turns other errors, such as a TypeError for an "in" whose value is no list, into
 * INVALID_ARGUMENT.
 */
export const checkQuery = reading((query: Query): void => {
  for (const comparisons of alternativesOf({ all: query.where })) {
    if (comparisons.filter(isInList).length > 1) throw invalid('A query looks into one list at most.');
    if (!hasIndex(query, comparisons)) {
      const message = `The query on ${query.collection} requires an index. Add it to firestore.indexes.json.`;
      throw new DatabaseError('FAILED_PRECONDITION', message);
    }
  }
});

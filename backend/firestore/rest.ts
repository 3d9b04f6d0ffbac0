// Single requests: what transactions, counts and the light client are made of.
import type { Reader } from './access.ts';
import { DatabaseError, reading } from './errors.ts';
import type { Store } from './store.ts';
import {
  toPaths,
  toQuery,
  toTime,
  toWireDocument,
  toWireResult,
  toWrites,
  type WireQuery,
  type WireWrite
} from './wire.ts';

type Request = { reader: Reader; store: Store; database: string; parent: string };

type WireCounting = {
  structuredQuery: WireQuery;
  aggregations: { alias: string; count?: { upTo?: string } }[];
};

const toCounting = reading((parent: string, { structuredQuery, aggregations }: WireCounting) => ({
  query: toQuery(parent, structuredQuery),
  counts: aggregations.map(({ alias, count }) => {
    if (!count) throw new DatabaseError('INVALID_ARGUMENT', 'Only the number of documents can be asked for.');
    return { alias: String(alias), upTo: Number(count.upTo ?? Infinity) };
  })
}));

const methods: Record<string, (request: Request, body: never) => unknown> = {
  batchGet({ reader, store, database }, { documents }: { documents: string[] }) {
    const readTime = toTime(store.version);
    return toPaths(documents).map((path, index) => {
      const document = reader.get(path);
      return document
        ? { found: toWireDocument(database, document), readTime }
        : { missing: documents[index], readTime };
    });
  },

  commit: ({ reader }, { writes }: { writes?: WireWrite[] }) => toWireResult(reader.commit(toWrites(writes))),

  runQuery({ reader, store, database, parent }, { structuredQuery }: { structuredQuery: WireQuery }) {
    const readTime = toTime(store.version);
    const found = reader.find(toQuery(parent, structuredQuery));
    return found.length
      ? found.map((document) => ({ document: toWireDocument(database, document), readTime }))
      : [{ readTime }];
  },

  runAggregationQuery({ reader, store, parent }, body: { structuredAggregationQuery: WireCounting }) {
    const { query, counts } = toCounting(parent, body.structuredAggregationQuery);
    const { length } = reader.find(query);
    const aggregateFields = Object.fromEntries(
      counts.map(({ alias, upTo }) => [alias, { integerValue: String(Math.min(length, upTo)) }])
    );
    return [{ result: { aggregateFields }, readTime: toTime(store.version) }];
  }
};

export function answer(method: string, request: Request, body: unknown): unknown {
  if (!Object.hasOwn(methods, method)) throw new DatabaseError('NOT_FOUND', `There is no method ${method}.`);
  return methods[method]!(request, body as never);
}

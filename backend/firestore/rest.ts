// Single requests: what transactions, counts and the light client are made of.
import type { Reader } from './access.ts';
import { DatabaseError } from './errors.ts';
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

  runAggregationQuery(
    { reader, store, parent },
    {
      structuredAggregationQuery: { structuredQuery, aggregations }
    }: {
      structuredAggregationQuery: {
        structuredQuery: WireQuery;
        aggregations: { alias: string; count?: { upTo?: string } }[];
      };
    }
  ) {
    if (!aggregations.every(({ count }) => count)) {
      throw new DatabaseError('UNIMPLEMENTED', 'Only the number of documents can be asked for.');
    }
    const { length } = reader.find(toQuery(parent, structuredQuery));
    const count = ({ upTo = Infinity }: { upTo?: string | number } = {}) => ({
      integerValue: String(Math.min(length, Number(upTo)))
    });
    const aggregateFields = Object.fromEntries(aggregations.map((one) => [one.alias, count(one.count)]));
    return [{ result: { aggregateFields }, readTime: toTime(store.version) }];
  }
};

export function answer(method: string, request: Request, body: unknown): unknown {
  if (!Object.hasOwn(methods, method)) throw new DatabaseError('UNIMPLEMENTED', `There is no method ${method}.`);
  return methods[method]!(request, body as never);
}

// Finds the listeners that a change concerns without asking each of them.
import { keysOf, type Query } from './query.ts';
import { type Change, collectionOf } from './store.ts';
import { type FieldPath, getField } from './values.ts';

/** What somebody listens to: some documents by name, or a query. */
export type Interest = { paths: string[] } | { query: Query };

export class Watches<Target extends { interest: Interest }> {
  readonly #targets = new Map<string, Set<Target>>();
  /** For each collection, the fields by which queries there are kept apart. */
  readonly #fields = new Map<string, Map<string, FieldPath>>();

  /** A query is filed under the texts that it demands of one field, or else under its collection. */
  #keys(interest: Interest): string[] {
    if ('paths' in interest) return interest.paths;
    const { collection } = interest.query;
    const [demand] = keysOf(interest.query);
    if (!demand) return [`${collection}/`];
    const name = JSON.stringify(demand.field);
    const fields = this.#fields.get(collection) ?? new Map<string, FieldPath>();
    this.#fields.set(collection, fields.set(name, demand.field));
    return demand.keys.map((key) => `${collection}/ ${name} ${key}`);
  }

  add(target: Target) {
    for (const key of this.#keys(target.interest)) {
      const targets = this.#targets.get(key) ?? new Set();
      this.#targets.set(key, targets.add(target));
    }
  }

  delete(target: Target) {
    for (const key of this.#keys(target.interest)) {
      const targets = this.#targets.get(key);
      targets?.delete(target);
      if (targets?.size === 0) this.#targets.delete(key);
    }
  }

  /** Everybody whose documents or results the change may touch. */
  *concerned({ path, before, after }: Change): Iterable<Target> {
    const collection = collectionOf(path);
    yield* this.#targets.get(path) ?? [];
    yield* this.#targets.get(`${collection}/`) ?? [];
    for (const [name, field] of this.#fields.get(collection) ?? []) {
      const values = [before, after].flatMap((document) => (document ? getField(document.fields, field) : []));
      for (const value of new Set(values)) {
        if (typeof value === 'string') yield* this.#targets.get(`${collection}/ ${name} ${value}`) ?? [];
      }
    }
  }
}

// The door between the clients and the store: the database's limits, the shape of a record, then the rules.
import type { Context } from '../context.ts';
import type { User } from '../auth/user.ts';
import { DatabaseError } from './errors.ts';
import { checkQuery, checkSize } from './limits.ts';
import { createLinkCodes } from './linkCodes.ts';
import { type Query, runQuery } from './query.ts';
import { mayFind, mayRead, mayWrite, Person, toCodeQuery } from './rules.ts';
import { checkShape } from './shapes.ts';
import type { Change, Commit, StoredDocument, Write } from './store.ts';

/** The store as one client may use it. What the rules refuse fails with PERMISSION_DENIED. */
export type Reader = {
  mayRead(path: string, document: StoredDocument | undefined): boolean;
  mayFind(query: Query): boolean;
  get(path: string): StoredDocument | undefined;
  find(query: Query): StoredDocument[];
  commit(writes: Write[]): Commit;
};

export const refusal = () => new DatabaseError('PERMISSION_DENIED', 'Missing or insufficient permissions.');

export function createAccess(context: Context) {
  const { store } = context.documents;
  const linkCodes = createLinkCodes(context);

  return function accessOf(user: User | undefined): Reader {
    const person = (changes?: Change[]) => {
      if (!user) throw refusal();
      return new Person(user, store, (profileId, field) => linkCodes.hasFound(user.uid, profileId, field), changes);
    };
    const reader: Reader = {
      mayRead: (path, document) => !!user && mayRead(person(), path, document?.fields),
      mayFind: (query) => !!user && mayFind(person(), query),
      get(path) {
        const document = store.get(path);
        if (!reader.mayRead(path, document)) throw refusal();
        return document;
      },
      find(query) {
        if (!user || !reader.mayFind(query)) throw refusal();
        checkQuery(query);
        const run = () => runQuery(store, query);
        const codeQuery = toCodeQuery(query);
        return codeQuery ? linkCodes.lookUp(user.uid, codeQuery, run) : run();
      },
      commit(writes) {
        const commit = store.commit(writes, (changes) => {
          const writer = person(changes);
          changes.forEach(checkSize);
          // A new link begins with the picture of the own profile, wherever an old one lies.
          const known = { photos: [store.get(`profiles/${user?.uid}`)?.fields.photoMedia ?? {}] };
          changes.forEach((change) => checkShape(change, known));
          if (!changes.every((change) => mayWrite(writer, change))) throw refusal();
          return linkCodes.renewalsFor(changes);
        });
        linkCodes.forget(commit.changes);
        return commit;
      }
    };
    return reader;
  };
}

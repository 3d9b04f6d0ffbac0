// Puts the rules between the clients and the store, and remembers who found whom by a link code.
import type { Context } from '../context.ts';
import type { User } from '../auth/user.ts';
import { DatabaseError } from './errors.ts';
import { type Query, runQuery } from './query.ts';
import { isCodeQuery, mayFind, mayRead, mayWrite, Person } from './rules.ts';
import type { Change, Commit, StoredDocument, Write } from './store.ts';

const hour = 3_600_000;

type LookUp = [uid: string, profileId: string, time: number];

function createLookUps({ journal, clock }: Context) {
  const times = new Map<string, LookUp>();
  const put = (lookUp: LookUp) => void times.set(`${lookUp[0]} ${lookUp[1]}`, lookUp);
  const isRecent = (lookUp?: LookUp) => !!lookUp && clock.now().getTime() - lookUp[2] <= hour;
  const append = journal.section<LookUp>('lookUps', {
    state: () => [...times.values()].filter(isRecent),
    apply: put
  });
  return {
    has: (uid: string, profileId: string) => isRecent(times.get(`${uid} ${profileId}`)),
    add(uid: string, profileId: string) {
      const lookUp: LookUp = [uid, profileId, clock.now().getTime()];
      append(lookUp);
      put(lookUp);
    }
  };
}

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
  const lookUps = createLookUps(context);

  return function accessOf(user: User | undefined): Reader {
    const person = (changes?: Change[]) => {
      if (!user) throw refusal();
      return new Person(user, store, (profileId) => lookUps.has(user.uid, profileId), changes);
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
        if (!reader.mayFind(query)) throw refusal();
        const documents = runQuery(store, query);
        if (user && query.collection === 'profiles' && isCodeQuery(query)) {
          for (const { path } of documents) lookUps.add(user.uid, path.slice('profiles/'.length));
        }
        return documents;
      },
      commit: (writes) =>
        store.commit(writes, (changes) => {
          const writer = person(changes);
          if (!changes.every((change) => mayWrite(writer, change))) throw refusal();
        })
    };
    return reader;
  };
}

// Link codes are keys: who has looked up which, who guesses, and new ones when a link ends.
import { randomInt } from 'node:crypto';
import type { Context } from '../context.ts';
import { toWrite } from './documents.ts';
import { DatabaseError } from './errors.ts';
import { type CodeQuery, isLive } from './rules.ts';
import { isId } from './shapes.ts';
import { type Change, collectionOf, type StoredDocument, type Write } from './store.ts';

const hour = 3_600_000;
const mostMisses = 20;
/** Nobody links more people and devices than this in an hour. */
const mostFinds = 20;

/** A link code or support id: the time to the second, and four digits. */
export function newCode(now: Date): string {
  const time = now.toISOString().replace(/\D/g, '').slice(2, 14);
  return `${time}${randomInt(1000, 10_000)}`.replace(/(\d{4})(?=\d)/g, '$1-');
}

/** Without a code it is forgotten. */
type Find = { uid: string; path: string; field: string; code?: string; time: number };
type Miss = { uid: string; time: number };

const profileCodes = ['seniorLinkCode', 'caregiverLinkCode'];

/** The senior and the caregiver of each link that the commit ends. */
function endedLinks(changes: Change[]): [string, string][] {
  return changes.flatMap(({ path, before, after }) => {
    if (collectionOf(path) !== 'profileLinks' || !isLive(before?.fields) || isLive(after?.fields)) return [];
    const { seniorProfileId, caregiverProfileId } = before.fields;
    return isId(seniorProfileId) && isId(caregiverProfileId) ? [[seniorProfileId, caregiverProfileId]] : [];
  });
}

export function createLinkCodes({ journal, clock, documents }: Pick<Context, 'journal' | 'clock' | 'documents'>) {
  const finds = new Map<string, Find>();
  const misses = new Map<string, Miss[]>();
  const now = () => clock.now().getTime();
  const isRecent = ({ time }: Miss) => now() - time <= hour;
  const missesOf = (uid: string) => (misses.get(uid) ?? []).filter(isRecent);

  function apply(entry: Find | Miss) {
    if ('path' in entry) finds.set(`${entry.uid} ${entry.field} ${entry.path}`, entry);
    else misses.set(entry.uid, [...missesOf(entry.uid), entry]);
  }
  const append = journal.section<Find | Miss>('lookUps', {
    state: () => [...finds.values(), ...[...misses.values()].flat()].filter(isRecent),
    apply
  });
  function note(entry: Find | Miss) {
    append(entry);
    apply(entry);
  }

  function knownCode(uid: string, path: string, field: string): string | undefined {
    const find = finds.get(`${uid} ${field} ${path}`);
    return find && isRecent(find) ? find.code : undefined;
  }

  /** A guesser could first give each guess to his profile, or to a device that he makes up, and always find something. */
  function isDecoy(uid: string, path: string, { field, code }: CodeQuery): boolean {
    const known = knownCode(uid, path, field);
    if (known !== undefined) return known !== code;
    return [...finds.values()].filter((find) => find.uid === uid && find.code && isRecent(find)).length >= mostFinds;
  }

  /** Whoever ended a link knows when, so the code tells another time than that of its making. */
  const unforeseeableCode = () => newCode(new Date(now() - randomInt(365 * 24 * hour)));

  return {
    /** Runs a look-up, unless the account has guessed too often. */
    lookUp(uid: string, { field, code }: CodeQuery, run: () => StoredDocument[]): StoredDocument[] {
      if (missesOf(uid).length >= mostMisses) {
        throw new DatabaseError('RESOURCE_EXHAUSTED', 'Too many wrong codes. Try again in an hour.');
      }
      const found = run();
      const path = found.length === 1 ? found[0]!.path : undefined;
      if (!path || isDecoy(uid, path, { field, code })) note({ uid, time: now() });
      if (path) note({ uid, path, field, code, time: now() });
      return found;
    },

    /** Whether the account has looked up, within the hour, the code that an open profile has in this field now. */
    hasFound(uid: string, profileId: string, field: string): boolean {
      const path = `profiles/${profileId}`;
      const [code, profile] = [knownCode(uid, path, field), documents.get(path)];
      return code !== undefined && isLive(profile) && profile[field] === code;
    },

    /** To be written together with the end of a link, so that neither side ever sees the other's new codes. */
    renewalsFor(changes: Change[]): Write[] {
      const people = endedLinks(changes).flatMap((pair) => [
        ...pair,
        // Who leaves has read the other caregivers' profiles too, and from now on could use the keys in them.
        ...documents
          .query('profileLinks', { where: [['seniorProfileId', '==', pair[0]]] })
          .flatMap(({ data }) => (isLive(data) ? [data.caregiverProfileId] : []))
      ]);
      return [...new Set(people)].flatMap((id) => {
        if (!isId(id) || !documents.get(`profiles/${id}`)) return [];
        const codes = Object.fromEntries(profileCodes.map((field) => [field, unforeseeableCode()]));
        return toWrite({ update: `profiles/${id}`, data: { ...codes, linkCodesGeneratedAt: clock.now() } });
      });
    },

    /** The look-ups between those whose link a commit has ended. */
    forget(changes: Change[]): void {
      for (const pair of endedLinks(changes)) {
        for (const [uid, other] of [pair, pair.toReversed()] as [string, string][]) {
          for (const field of profileCodes) note({ uid, path: `profiles/${other}`, field, time: now() });
        }
      }
    }
  };
}

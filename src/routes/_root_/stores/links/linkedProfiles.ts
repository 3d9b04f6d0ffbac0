import { timeUnits } from '#lib/multi/utils/constants.ts';
import { errorReporter } from '#lib/multi/utils/clientError.ts';
import { fetchRecord, listenToRecord } from '../services/listen.ts';
import type { Profile } from '../records/types.ts';

/*
 * What is known of the people on the other side of a link. `undefined` means not heard yet, `null` that the server says
 * there is no such profile; a read that failed is neither.
 */

const clientError = errorReporter('_root_/stores/profileLinks');

const known = new Map<string, { person: Profile | null; expiresAt: number }>();
const reads = new Map<string, Promise<Profile | null>>();
const followed = new Map<string, () => void>();

export function rememberPerson(id: string, person: Profile | null): void {
  // Spread out, so that the entries of a long list don't all run out together.
  const jitter = Math.round((Math.random() * 2 - 1) * 30 * timeUnits.SECOND);
  known.set(id, { person, expiresAt: Date.now() + 5 * timeUnits.MINUTE + jitter });
}

/** The last that was heard, however old. */
export function knownPerson(id: string): Profile | null | undefined {
  return known.get(id)?.person;
}

function readPerson(id: string): Promise<Profile | null> {
  const cached = known.get(id);
  if (cached && cached.expiresAt > Date.now()) return Promise.resolve(cached.person);
  const running = reads.get(id);
  if (running) return running;
  const read = fetchRecord<Profile>({ collection: 'profiles', id })
    .then((person) => {
      // Whoever signed out meanwhile leaves nothing behind.
      if (reads.get(id) === read) rememberPerson(id, person);
      return person;
    })
    .finally(() => {
      if (reads.get(id) === read) reads.delete(id);
    });
  reads.set(id, read);
  return read;
}

/** A profile, at most some minutes old; null when it is missing or could not be read. */
export async function fetchProfileById(id: string): Promise<Profile | null> {
  try {
    return await readPerson(id);
  } catch (error) {
    clientError(error, 'fetchProfileById', undefined, { params: { uid: id } });
    return null;
  }
}

/** What a list shows of somebody, to notice a change. */
function appearance(person: Profile | null | undefined): string {
  if (person === undefined) return 'unknown';
  return person && !person.isDeleted ? `${person.nickname} ${person.photoMedia?.downloadUrl}` : 'gone';
}

/** Keeps exactly these people's profiles live and tells when a name, a photo or a closed account changes a list. */
export function followPeople(ids: Set<string>, onChange: () => void): void {
  for (const [id, stop] of followed) {
    if (ids.has(id)) continue;
    stop();
    followed.delete(id);
  }
  for (const id of ids) {
    if (followed.has(id)) continue;
    const stop = listenToRecord<Profile>(
      { collection: 'profiles', id },
      (person) => {
        const before = appearance(knownPerson(id));
        rememberPerson(id, person);
        if (appearance(person) !== before) onChange();
      },
      // Refused once the link is gone, sometimes before the list says so. The next list starts it again if needed.
      () => followed.delete(id)
    );
    followed.set(id, stop);
  }
}

export function forgetPeople(): void {
  followPeople(new Set(), () => {});
  known.clear();
  reads.clear();
}

// Who may read and write which records. The table at the end is the whole of it; what stands above are its words.
import type { User } from '../auth/user.ts';
import type { Query } from './query.ts';
import type { Change, Store } from './store.ts';
import { compareValues, type Fields, isMap } from './values.ts';

const listOf = (value: unknown): readonly unknown[] => (Array.isArray(value) ? value : []);
const mapOf = (value: unknown): Fields => (isMap(value) ? value : {});

/** The names of the members that differ between two records. */
function changedIn(before: unknown, after: unknown): string[] {
  const [old, fresh] = [mapOf(before), mapOf(after)];
  const isSame = (name: string) =>
    Object.hasOwn(old, name) && Object.hasOwn(fresh, name) && compareValues(old[name], fresh[name]) === 0;
  return [...new Set([...Object.keys(old), ...Object.keys(fresh)])].filter((name) => !isSame(name));
}

const linkPath = (seniorId: unknown, caregiverId: unknown) => `profileLinks/${String(seniorId)}_${String(caregiverId)}`;
const isLive = (link: Fields | undefined): link is Fields => !!link && link.isDeleted !== true;

/** Those that let a caregiver act in the senior's name. */
const managingLevels = ['full-account-manager', 'care-manager'];

function allowsManaging(link: Fields): boolean {
  if (link.isDisabledBySenior === true || link.isDisabledByCaregiver === true) return false;
  if (link.accessLevelCode === 'custom') return mapOf(link.customPermissions).fullProfileManagement === true;
  return managingLevels.includes(String(link.accessLevelCode));
}

/** One person's place in the care circles, as it is before or after the commit that is being judged. */
export class Person {
  readonly uid: string;
  /** A TV signs in without an account. */
  readonly isMember: boolean;
  readonly #store: Store;
  readonly #changes: Map<string, Change>;
  readonly #foundByCode: (profileId: string) => boolean;

  constructor(user: User, store: Store, foundByCode: (profileId: string) => boolean, changes: Change[] = []) {
    this.uid = user.uid;
    this.isMember = user.provider !== 'anonymous';
    this.#store = store;
    this.#foundByCode = foundByCode;
    this.#changes = new Map(changes.map((change) => [change.path, change]));
  }

  #versions(path: string): (Fields | undefined)[] {
    const change = this.#changes.get(path);
    return change ? [change.before?.fields, change.after?.fields] : [this.#store.get(path)?.fields];
  }

  is(profileId: unknown): boolean {
    return this.isMember && this.uid === profileId;
  }

  isLinkedTo(seniorId: unknown): boolean {
    return this.is(seniorId) || (this.isMember && this.#versions(linkPath(seniorId, this.uid)).some(isLive));
  }

  manages(seniorId: unknown): boolean {
    if (this.is(seniorId)) return true;
    return (
      this.isMember && this.#versions(linkPath(seniorId, this.uid)).some((link) => isLive(link) && allowsManaging(link))
    );
  }

  /** Linked to each other, or both to one senior. */
  isConnectedTo(profileId: unknown): boolean {
    const isCarerOf = (seniorId: unknown) => this.#versions(linkPath(seniorId, profileId)).some(isLive);
    return this.isLinkedTo(profileId) || (this.isMember && [this.uid, ...this.#seniors()].some(isCarerOf));
  }

  /** Those that a live link names this person a caregiver of. */
  #seniors(): unknown[] {
    const stored = this.#store.collection('profileLinks').find(['caregiverProfileId'], this.uid);
    const paths = new Set([...[...stored].map(({ path }) => path), ...this.#changes.keys()]);
    return [...paths]
      .filter((path) => path.startsWith('profileLinks/'))
      .flatMap((path) => this.#versions(path))
      .filter((link) => isLive(link) && link.caregiverProfileId === this.uid)
      .map((link) => link!.seniorProfileId);
  }

  isTvOf(seniorId: unknown): boolean {
    const device = this.isMember ? undefined : this.#store.get(`devices/${this.uid}`)?.fields;
    return listOf(device?.linkedSeniorProfileIds).includes(seniorId);
  }

  hasFoundByCode(profileId: unknown): boolean {
    return this.#foundByCode(String(profileId));
  }

  /** Whether a profile's counter and list follow exactly from the links that the same commit creates and deletes. */
  countsLinksOf(profileId: string, before: Fields, after: Fields): boolean {
    let total = Number(before.totalLinks ?? 0);
    const caregivers = new Set(listOf(before.linkedCaregiverIds));
    for (const { path, before, after } of this.#changes.values()) {
      const [old, fresh] = [before?.fields, after?.fields];
      if (!path.startsWith('profileLinks/') || isLive(old) === isLive(fresh)) continue;
      const link = (fresh ?? old)!;
      const step = isLive(fresh) ? 1 : -1;
      if (link.caregiverProfileId === profileId) total += step;
      if (link.seniorProfileId !== profileId) continue;
      total += step;
      if (step > 0) caregivers.add(link.caregiverProfileId);
      else caregivers.delete(link.caregiverProfileId);
    }
    return after.totalLinks === total && compareValues([...caregivers], listOf(after.linkedCaregiverIds)) === 0;
  }
}

type Rule = {
  /** One record by its id. */
  read(person: Person, record: Fields, id: string): boolean;
  /** A list, judged by what its filters demand of every record in it; as for a single one if not given. */
  list?(person: Person, record: Fields): boolean;
  /** Fields that hold a link code: who knows a code exactly finds its owner. */
  codes?: string[];
  create?(person: Person, record: Fields, id: string): boolean;
  /** `changed` names the fields that differ. */
  change?(person: Person, changed: string[], before: Fields, after: Fields, id: string): boolean;
};

const within =
  (...names: string[]) =>
  (name: string) =>
    names.includes(name);

/** Creating a link, or replacing a deleted one, needs a code of the other side that was looked up shortly before. */
function mayLink(person: Person, { seniorProfileId: senior, caregiverProfileId: caregiver }: Fields, id: string) {
  if (`profileLinks/${id}` !== linkPath(senior, caregiver)) return false;
  // The new link must not speak for itself: it would make its caregiver a manager.
  if (person.is(caregiver) && !person.is(senior)) return person.hasFoundByCode(senior);
  return person.manages(senior) && person.hasFoundByCode(caregiver);
}

/** Linking, settings and unlinking: only for seniors whom the writer is or manages. Everything else is a device's own. */
function mayWriteDevice(person: Person, before: Fields, after: Fields) {
  const [old, fresh] = [before, after].map((device) => listOf(device.linkedSeniorProfileIds));
  const moved = [...old!, ...fresh!].filter((seniorId) => !(old!.includes(seniorId) && fresh!.includes(seniorId)));
  return [...moved, ...changedIn(before.linkedSeniors, after.linkedSeniors)].every((id) => person.manages(id));
}

const isAnswer = within('status', 'userAction', 'userLastActionAt', 'resolvedAt', 'snoozeCount', 'updatedAt');

function areDeviceAnswers(before: unknown, after: unknown) {
  const [old, fresh] = [mapOf(before), mapOf(after)];
  return changedIn(old, fresh).every((id) => changedIn(old[id], fresh[id]).every(within('response', 'respondedAt')));
}

const rules: Record<string, Rule> = {
  profiles: {
    read: (person, _, id) => person.isConnectedTo(id) || person.isTvOf(id),
    codes: ['caregiverLinkCode', 'seniorLinkCode'],
    create: (person, profile, id) => person.is(id) && profile.isDeleted !== true,
    change: (person, changed, before, after, id) =>
      changed.every((field) => {
        if (person.is(id)) return field !== 'isDeleted' || after.isDeleted !== true;
        if (person.manages(id) && !within('isDeleted', 'id', 'supportId', 'fcmTokens')(field)) return true;
        if (field === 'userEngagement') return person.isConnectedTo(id);
        return within('totalLinks', 'linkedCaregiverIds')(field) && person.countsLinksOf(id, before, after);
      })
  },
  profileLinks: {
    read: (person, link) =>
      person.is(link.seniorProfileId) || person.is(link.caregiverProfileId) || person.manages(link.seniorProfileId),
    create: mayLink,
    change(person, changed, before, after, id) {
      if (changed.some(within('seniorProfileId', 'caregiverProfileId'))) return false;
      if (!isLive(before) && isLive(after)) return mayLink(person, after, id);
      if (person.is(before.seniorProfileId)) return true;
      if (!person.is(before.caregiverProfileId)) return person.manages(before.seniorProfileId);
      return !changed.some(within('accessLevelCode', 'customPermissions', 'isDisabledBySenior', 'disabledBySeniorAt'));
    }
  },
  devices: {
    read: () => true,
    list: (person, device) => listOf(device.linkedSeniorProfileIds).some((seniorId) => person.isLinkedTo(seniorId)),
    codes: ['linkCode'],
    create: (person, device) => mayWriteDevice(person, {}, device),
    change: (person, _, before, after) => mayWriteDevice(person, before, after)
  },
  routines: {
    read: (person, routine) => person.isLinkedTo(routine.seniorProfileId),
    create: (person, routine) => person.manages(routine.seniorProfileId),
    change: (person, changed, { seniorProfileId }) =>
      person.manages(seniorProfileId) && !changed.includes('seniorProfileId')
  },
  routineSchedules: {
    read: (person, schedule) => person.isLinkedTo(schedule.seniorProfileId),
    change: (person, changed, before, after) =>
      person.isLinkedTo(before.seniorProfileId) &&
      changed.every((field) => {
        // Whoever reads an old record completes it.
        if (!Object.hasOwn(before, field) && after.isDeleted !== true) return true;
        if (field === 'isDeleted') return person.manages(before.seniorProfileId);
        return field === 'deviceDetails' ? areDeviceAnswers(before[field], after[field]) : isAnswer(field);
      })
  },
  alertScheduleDevices: {
    read: (person, alert) => person.isLinkedTo(alert.seniorProfileId),
    change: (person, changed, before, after) =>
      person.isLinkedTo(before.seniorProfileId) &&
      changed.every(within('status', 'updatedAt')) &&
      after.status === 'cancelled'
  },
  vitalReadings: {
    read: (person, { seniorProfileId: senior }) => person.isLinkedTo(senior) || person.isTvOf(senior),
    create: (person, reading) => person.isLinkedTo(reading.seniorProfileId) && person.is(reading.recordedByProfileId),
    change: (person, changed, { seniorProfileId: senior, recordedByProfileId: recorder }) =>
      (person.manages(senior) || (person.isLinkedTo(senior) && person.is(recorder))) &&
      !changed.some(within('seniorProfileId', 'recordedByProfileId'))
  },
  activityEvents: {
    read: (person, event) => person.isLinkedTo(event.seniorId),
    create: (person, event) =>
      person.isLinkedTo(event.seniorId) && event.type === 'vital_recorded' && person.is(event.actorId)
  },
  caregiverNotes: {
    read: (person, note) => person.is(note.caregiverProfileId) || person.is(note.seniorProfileId),
    create: (person, note) => person.is(note.caregiverProfileId) && person.isLinkedTo(note.seniorProfileId),
    change: (person, changed, note) =>
      person.is(note.caregiverProfileId) &&
      person.isLinkedTo(note.seniorProfileId) &&
      !changed.some(within('seniorProfileId', 'caregiverProfileId'))
  }
};

/** Splits `routines/1` where there are rules for it. */
function ruleFor(path: string): { rule?: Rule; id: string } {
  const [collection = '', id = '', ...deeper] = path.split('/');
  return { rule: !deeper.length && Object.hasOwn(rules, collection) ? rules[collection] : undefined, id };
}

/** Looking for a missing record by its id is how clients learn that it is missing. */
export function mayRead(person: Person, path: string, record: Fields | undefined): boolean {
  const { rule, id } = ruleFor(path);
  return !!rule && (!record || rule.read(person, record, id));
}

/** Records are never removed, only marked. */
export function mayWrite(person: Person, { path, before, after }: Change): boolean {
  const { rule, id } = ruleFor(path);
  if (!rule || !after) return false;
  if (!before) return !!rule.create?.(person, after.fields, id);
  const changed = changedIn(before.fields, after.fields);
  if (!changed.length) return rule.read(person, before.fields, id);
  return !!rule.change?.(person, changed, before.fields, after.fields, id);
}

const mostAlternatives = 100;

/** What a query's filters say about every record that it can find; one record for each choice that they leave. */
function demandedRecords({ where }: Query): Fields[] {
  return where.reduce<Fields[]>(
    (records, filter) => {
      if (!('op' in filter) || filter.field.length > 1) return records;
      const { field, op, value } = filter;
      const choices = {
        '==': [value],
        in: listOf(value),
        'array-contains': [[value]],
        'array-contains-any': listOf(value).map((one) => [one])
      }[op as string];
      if (!choices || records.length * choices.length > mostAlternatives) return records;
      return records.flatMap((record) => choices.map((choice) => ({ ...record, [field[0]!]: choice })));
    },
    [{}]
  );
}

/** A look-up by link code: exactly one code, and no more results than it takes to see that it is not unique. */
export function isCodeQuery({ collection, where, limit = Infinity }: Query): boolean {
  const [filter, ...more] = where;
  if (!filter || !('op' in filter) || more.length || limit > 2) return false;
  const isCode = filter.field.length === 1 && rules[collection]?.codes?.includes(filter.field[0]!);
  return !!isCode && filter.op === '==' && typeof filter.value === 'string' && filter.value !== '';
}

export function mayFind(person: Person, query: Query): boolean {
  if (isCodeQuery(query)) return person.isMember;
  const { rule } = ruleFor(`${query.collection}/`);
  return !!rule && demandedRecords(query).every((record) => (rule.list ?? rule.read)(person, record, ''));
}

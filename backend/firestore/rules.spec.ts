import { describe, expect, it } from 'vitest';
import type { Context } from '../context.ts';
import { openJournal } from '../journal.ts';
import { createAccess } from './access.ts';
import { Documents, type DocumentWrite, type Fields, increment, toWrite } from './documents.ts';
import type { Query } from './query.ts';

/*
 * Sam is the senior. Mia manages his account, Fay only follows it; Pat's link is paused, Rob's was deleted, though both
 * had full access. Xan is a stranger. "tv" is Sam's TV.
 */
const everybody = ['sam', 'mia', 'fay', 'pat', 'rob', 'xan', 'tv'] as const;
type Name = (typeof everybody)[number];

const link = (caregiverProfileId: string, accessLevelCode: string, more: Fields = {}) => ({
  set: `profileLinks/sam_${caregiverProfileId}`,
  data: { seniorProfileId: 'sam', caregiverProfileId, accessLevelCode, isDeleted: false, ...more }
});

function aCareCircle() {
  const journal = openJournal(null);
  const time = { now: new Date('2026-03-01T08:00:00Z') };
  const clock = { now: () => time.now, advance() {}, onAdvance() {} };
  const documents = new Documents(journal, clock);
  const of = { seniorProfileId: 'sam' };
  documents.commit([
    ...['sam', 'mia', 'fay', 'pat', 'rob', 'xan'].map((id) => ({
      set: `profiles/${id}`,
      data: { id, isDeleted: false, caregiverLinkCode: `c-${id}`, seniorLinkCode: `s-${id}`, totalLinks: 1 }
    })),
    link('mia', 'full-account-manager'),
    link('fay', 'family-monitor'),
    link('pat', 'full-account-manager', { isDisabledBySenior: true }),
    link('rob', 'full-account-manager', { isDeleted: true }),
    { set: 'devices/tv', data: { linkCode: 'tv-code', linkedSeniorProfileIds: ['sam'], linkedSeniors: { sam: {} } } },
    { set: 'devices/phone', data: { linkCode: '', linkedSeniorProfileIds: [] } },
    { set: 'routines/1', data: of },
    {
      set: 'routineSchedules/1',
      data: { ...of, status: 'active', deviceDetails: { tv: { response: 'none', soundAt: 1 } } }
    },
    { set: 'alertScheduleDevices/1', data: { ...of, status: 'ringing' } },
    { set: 'vitalReadings/1', data: { ...of, recordedByProfileId: 'fay' } },
    { set: 'activityEvents/1', data: { seniorId: 'sam' } },
    { set: 'caregiverNotes/1', data: { ...of, caregiverProfileId: 'fay' } }
  ]);
  const accessOf = createAccess({ clock, journal, documents } as unknown as Context);
  const as = (uid: Name) => accessOf({ uid, provider: uid === 'tv' ? 'anonymous' : 'password', claims: {} });
  return { as, time, documents };
}

type Reader = ReturnType<ReturnType<typeof aCareCircle>['as']>;

/** Who gets through, each in a world of their own. */
function whoMay(attempt: (reader: Reader, uid: Name) => unknown): string {
  const allowed = everybody.filter((uid) => {
    try {
      attempt(aCareCircle().as(uid), uid);
      return true;
    } catch (error) {
      expect(error).toMatchObject({ status: 'PERMISSION_DENIED' });
      return false;
    }
  });
  return allowed.join(' ');
}

const find = (collection: string, where: [string, string, unknown][], limit?: number): Query => ({
  collection,
  where: where.map(([field, op, value]) => ({ field: [field], op: op as '==', value })),
  orderBy: [{ field: ['__name__'], descending: false }],
  limit
});

const circle = 'sam mia fay pat';

describe('reading', () => {
  it.each([
    ['profiles/sam', `${circle} tv`],
    ['profiles/fay', circle],
    ['profiles/rob', 'rob'],
    ['profiles/missing', everybody.join(' ')],
    ['profileLinks/sam_fay', 'sam mia fay'],
    ['devices/tv', everybody.join(' ')],
    ['routines/1', circle],
    ['routineSchedules/1', circle],
    ['alertScheduleDevices/1', circle],
    ['vitalReadings/1', `${circle} tv`],
    ['activityEvents/1', circle],
    ['caregiverNotes/1', 'sam fay'],
    ['secrets/1', ''],
    ['routines/1/more/1', '']
  ])('%s: %s', (path, allowed) => expect(whoMay((reader) => reader.get(path))).toBe(allowed));

  it.each([
    ['all profiles', find('profiles', []), ''],
    ['a profile by its code', find('profiles', [['caregiverLinkCode', '==', 'c-mia']], 2), 'sam mia fay pat rob xan'],
    ['many profiles by a code', find('profiles', [['caregiverLinkCode', '==', 'c-mia']]), ''],
    ['profiles by a guessed code', find('profiles', [['caregiverLinkCode', '>=', 'c']], 2), ''],
    ['a TV by its code', find('devices', [['linkCode', '==', 'tv-code']], 2), 'sam mia fay pat rob xan'],
    ['devices without a code', find('devices', [['linkCode', '==', '']], 2), ''],
    ["a senior's devices", find('devices', [['linkedSeniorProfileIds', 'array-contains', 'sam']]), circle],
    ["a senior's links", find('profileLinks', [['seniorProfileId', '==', 'sam']]), 'sam mia'],
    ["a caregiver's links", find('profileLinks', [['caregiverProfileId', '==', 'fay']]), 'fay'],
    [
      'an empty list of a senior',
      find('routines', [
        ['seniorProfileId', '==', 'sam'],
        ['title', '==', '?']
      ]),
      circle
    ],
    ['several seniors', find('activityEvents', [['seniorId', 'in', ['sam', 'fay']]]), 'fay'],
    ['one field too deep', find('routines', [['isActive', '==', true]]), '']
  ] as const)('%s', (_, query, allowed) => expect(whoMay((reader) => reader.find(query))).toBe(allowed));
});

describe('writing', () => {
  const update = (path: string, data: Fields): DocumentWrite => ({ update: path, data });
  const create = (path: string, data: Fields): DocumentWrite => ({ set: path, data });

  it.each<[string, (uid: Name) => DocumentWrite, string]>([
    ['the own profile', (uid) => create(`profiles/${uid}`, { id: uid }), 'sam mia fay pat rob xan'],
    ['closing the own account', (uid) => create(`profiles/${uid}`, { id: uid, isDeleted: true }), ''],
    ["a senior's profile", () => update('profiles/sam', { allergies: 'nuts' }), 'sam mia'],
    ["a senior's push tokens", () => update('profiles/sam', { 'fcmTokens.a': 1 }), 'sam'],
    ["somebody's milestones", () => update('profiles/sam', { userEngagement: { score: 10 } }), circle],
    ['a counter without a link', () => update('profiles/sam', { totalLinks: increment(1) }), 'sam mia'],
    ['deleting for good', () => ({ delete: 'routines/1' }), ''],
    ["a TV's facts", () => update('devices/tv', { fcmToken: 'x', identifyRequest: 1 }), everybody.join(' ')],
    ["a TV's settings", () => update('devices/tv', { 'linkedSeniors.sam.isActive': false }), 'sam mia'],
    ['linking a device', () => update('devices/phone', { linkedSeniorProfileIds: ['sam'] }), 'sam mia'],
    ['unlinking a device', () => update('devices/tv', { linkedSeniorProfileIds: [] }), 'sam mia'],
    ['a new routine', () => create('routines/2', { seniorProfileId: 'sam' }), 'sam mia'],
    ['a routine', () => update('routines/1', { title: 'x' }), 'sam mia'],
    ['a routine taken away', (uid) => update('routines/1', { seniorProfileId: uid }), 'sam'],
    ['an invented occurrence', () => create('routineSchedules/2', { seniorProfileId: 'sam' }), ''],
    [
      'an answer',
      () => update('routineSchedules/1', { userAction: 'taken', 'deviceDetails.new.response': 'acknowledged' }),
      circle
    ],
    ["a device's time", () => update('routineSchedules/1', { 'deviceDetails.tv.soundAt': 2 }), ''],
    [
      'completing an old occurrence',
      () => update('routineSchedules/1', { isDeleted: false, maxAutoDisplays: 3 }),
      circle
    ],
    ['deleting an occurrence', () => update('routineSchedules/1', { isDeleted: true }), 'sam mia'],
    ['silencing an orphan', () => update('alertScheduleDevices/1', { status: 'cancelled' }), circle],
    ['ringing', () => update('alertScheduleDevices/1', { status: 'waiting' }), ''],
    ['a reading', (uid) => create('vitalReadings/2', { seniorProfileId: 'sam', recordedByProfileId: uid }), circle],
    [
      "a reading in Fay's name",
      () => create('vitalReadings/2', { seniorProfileId: 'sam', recordedByProfileId: 'fay' }),
      'fay'
    ],
    ['correcting a reading', () => update('vitalReadings/1', { pulse: 60 }), 'sam mia fay'],
    [
      'an event',
      (uid) => create('activityEvents/2', { seniorId: 'sam', type: 'vital_recorded', actorId: uid }),
      circle
    ],
    ['another event', (uid) => create('activityEvents/2', { seniorId: 'sam', type: 'taken', actorId: uid }), ''],
    ['a note', (uid) => create('caregiverNotes/2', { seniorProfileId: 'sam', caregiverProfileId: uid }), circle],
    ["Fay's note", () => update('caregiverNotes/1', { note: 'x' }), 'fay'],
    ["Fay's access level", () => update('profileLinks/sam_fay', { accessLevelCode: 'care-manager' }), 'sam mia'],
    ["Fay's own switch", () => update('profileLinks/sam_fay', { isDisabledByCaregiver: true }), 'sam mia fay'],
    ["Mia's own access level", () => update('profileLinks/sam_mia', { accessLevelCode: 'custom' }), 'sam'],
    ["the senior's switch", () => update('profileLinks/sam_pat', { isDisabledBySenior: false }), 'sam mia'],
    ['bringing back a deleted link', () => update('profileLinks/sam_rob', { isDeleted: false }), '']
  ])('%s', (_, write, allowed) => expect(whoMay((reader, uid) => reader.commit([toWrite(write(uid))]))).toBe(allowed));
});

describe('linking', () => {
  const newLink = (uid: Name, other: Name) => [
    {
      set: `profileLinks/${other}_${uid}`,
      data: { seniorProfileId: other, caregiverProfileId: uid, accessLevelCode: 'full-account-manager' }
    },
    { update: `profiles/${other}`, data: { totalLinks: increment(1), linkedCaregiverIds: [uid] } },
    { update: `profiles/${uid}`, data: { totalLinks: increment(1) } }
  ];

  it('takes the code of the other side, looked up within the last hour', () => {
    const { as, time, documents } = aCareCircle();
    const linkXan = () => as('xan').commit(newLink('xan', 'sam').map(toWrite));
    expect(linkXan).toThrow('permissions');
    // The own code proves nothing.
    as('xan').find(find('profiles', [['caregiverLinkCode', '==', 'c-xan']], 2));
    expect(linkXan).toThrow('permissions');
    as('xan').find(find('profiles', [['seniorLinkCode', '==', 's-sam']], 2));
    time.now = new Date('2026-03-01T09:01:00Z');
    expect(linkXan).toThrow('permissions');
    as('xan').find(find('profiles', [['seniorLinkCode', '==', 's-sam']], 2));
    linkXan();
    expect(documents.get('profiles/sam')).toMatchObject({ totalLinks: 2, linkedCaregiverIds: ['xan'] });
  });

  it('lets a manager link a caregiver to the senior, and counts only what happened', () => {
    const { as } = aCareCircle();
    as('mia').find(find('profiles', [['caregiverLinkCode', '==', 'c-xan']], 2));
    const [create, senior, caregiver] = newLink('xan', 'sam').map(toWrite);
    const tooMuch = toWrite({ update: 'profiles/xan', data: { totalLinks: increment(2) } });
    expect(() => as('mia').commit([create!, senior!, tooMuch])).toThrow('permissions');
    as('mia').commit([create!, senior!, caregiver!]);
  });

  it('ends with the link: a caregiver who leaves keeps nothing', () => {
    const { as } = aCareCircle();
    as('fay').commit(
      [
        { update: 'profileLinks/sam_fay', data: { isDeleted: true } },
        { update: 'profiles/sam', data: { totalLinks: increment(-1) } },
        { update: 'profiles/fay', data: { totalLinks: increment(-1) } }
      ].map(toWrite)
    );
    expect(() => as('fay').get('routines/1')).toThrow('permissions');
  });
});

// The records of a care circle between several people, with and without a network.
import type { Page } from '@playwright/test';
import type * as ActivityEvents from '#stores/activity/activityEvents.ts';
import type * as CaregiverNotes from '#stores/activity/caregiverNotes.ts';
import type * as Declarations from '#stores/records/declarations.ts';
import { defaultCustomPermissions } from '#stores/records/defaults.ts';
import type * as OfflineResponses from '#stores/alerts/offlineResponseQueue.ts';
import type * as ProfileLinks from '#stores/links/profileLinks.ts';
import type * as RoutineSchedules from '#stores/routines/routineSchedules.ts';
import type { Profile, ProfileLink, Routine, RoutineSchedule, VitalReading } from '#stores/records/types.ts';
import type * as VitalReadings from '#stores/vitals/vitalReadings.ts';
import type { Draft } from '#stores/services/writes.ts';
import type { Fields } from './backend.ts';
import { expect, test } from './fixtures.ts';
import { cutOff, setLine } from './lines.ts';

type Modules = typeof ActivityEvents &
  typeof CaregiverNotes &
  typeof Declarations &
  typeof OfflineResponses &
  typeof ProfileLinks &
  typeof RoutineSchedules &
  typeof VitalReadings;
declare const careData: Modules & {
  read<Value>(name: keyof typeof Declarations): Value;
  fewestRoutines(): number;
  createDraft(): Draft;
};

async function openCareData(page: Page) {
  await page.goto('/dev/careData/');
  await page.waitForFunction(() => 'careData' in window && careData.read('profile'));
}

const aLink = (seniorProfileId: string, caregiverProfileId: string, fields: Fields = {}): Fields => ({
  seniorProfileId,
  caregiverProfileId,
  status: 'N',
  relationship: '',
  title: '',
  notes: '',
  photos: [],
  defaultPhotoId: null,
  accessLevelCode: 'care-manager',
  customPermissions: defaultCustomPermissions,
  isDisabledBySenior: false,
  disabledBySeniorAt: null,
  isDisabledByCaregiver: false,
  disabledByCaregiverAt: null,
  isDeleted: false,
  deletedAt: null,
  ...fields
});

const aRoutine = (seniorProfileId: string, fields: Fields = {}): Fields => ({
  seniorProfileId,
  isDeleted: false,
  title: 'Morning pills',
  time: '08:00',
  timezone: 'Europe/Athens',
  ...fields
});

const minutesFromNow = (minutes: number) => new Date(Date.now() + minutes * 60_000).toISOString();

const aSchedule = (seniorProfileId: string, minutes: number, fields: Fields = {}): Fields => ({
  seniorProfileId,
  routineId: 'pills',
  scheduledTime: minutesFromNow(minutes),
  status: 'active',
  userAction: 'none',
  isDeleted: false,
  ...fields
});

test('two people who link and unlink at the same moment agree every time', async ({
  newPerson,
  backend,
  allowErrors
}) => {
  // The slower one is told so by the database, and waits about a second before it looks again. Each notes the other's
  // first step after linking; once the link is gone again, the other's profile is rightly closed.
  allowErrors(/40[09] .*documents:commit/, /403 .*documents:batchGet/);
  test.slow();
  const linkCodeDefaults = { relationship: 'son', accessLevelCode: 'care-manager' };
  const [senior, caregiver] = await Promise.all([
    newPerson({ role: 'senior', profile: { nickname: 'Margaret', linkCodeDefaults } }),
    newPerson({ role: 'caregiver', profile: { nickname: 'Ben' } })
  ]);
  await Promise.all([openCareData(senior.page), openCareData(caregiver.page)]);
  const linkId = `${senior.uid}_${caregiver.uid}`;
  const counts = () =>
    Promise.all(
      [senior, caregiver].map(async ({ uid }) => (await backend.documents.get(`profiles/${uid}`))?.totalLinks ?? 0)
    );
  const names = (page: Page) =>
    page.evaluate(() => careData.read<ProfileLink[]>('profileLinks').map((link) => link.resolvedNickname));

  const ownCode = (page: Page, field: 'seniorLinkCode' | 'caregiverLinkCode') =>
    page.evaluate((field) => careData.read<Profile | null>('profile')?.[field] ?? '', field);
  const shownCodes = () =>
    Promise.all([ownCode(senior.page, 'seniorLinkCode'), ownCode(caregiver.page, 'caregiverLinkCode')]);
  const enter = (page: Page, how: 'connectWithSeniorCode' | 'connectWithCaregiverCode', code: string) =>
    page.evaluate(
      ([how, code]) =>
        careData[how](code).then(
          () => 'linked',
          (error) => error.code
        ),
      [how, code] as const
    );
  let [seniorCode, caregiverCode] = ['', ''];

  for (let round = 0; round < 10; round++) {
    // The end of a link gives both new codes.
    await expect
      .poll(async () => (await shownCodes()).some((code) => ['', seniorCode, caregiverCode].includes(code)))
      .toBe(false);
    [seniorCode, caregiverCode] = await shownCodes();
    const outcomes = await Promise.all([
      enter(senior.page, 'connectWithCaregiverCode', caregiverCode),
      enter(caregiver.page, 'connectWithSeniorCode', seniorCode)
    ]);
    expect(outcomes.toSorted()).toEqual(['ALREADY_CONNECTED', 'linked']);
    await expect.poll(() => names(senior.page)).toEqual(['Ben']);
    await expect.poll(() => names(caregiver.page)).toEqual(['Margaret']);
    expect(await counts()).toEqual([1, 1]);

    await Promise.all([
      senior.page.evaluate((id) => careData.deleteProfileLink(id, 'senior'), linkId),
      caregiver.page.evaluate((id) => careData.deleteProfileLink(id, 'caregiver'), linkId)
    ]);
    await expect.poll(() => names(senior.page)).toEqual([]);
    await expect.poll(() => names(caregiver.page)).toEqual([]);
    expect(await counts()).toEqual([0, 0]);
  }

  allowErrors(/429 .*documents:runQuery/);
  const tryOldCode = () => enter(caregiver.page, 'connectWithSeniorCode', seniorCode);
  for (let tries = 0; tries < 20; tries++) expect(await tryOldCode()).toBe('INVALID_CODE');
  expect(await tryOldCode()).toBe('TOO_MANY_TRIES');
});

test('answers given without a network reach the dose they were meant for, and no other', async ({
  newPerson,
  backend
}) => {
  const { page, context, uid } = await newPerson({ role: 'senior' });
  const schedules = {
    yesterday: aSchedule(uid, -24 * 60, { status: 'executed', userAction: 'taken' }),
    now: aSchedule(uid, -2),
    tomorrow: aSchedule(uid, 24 * 60, { status: 'upcoming' }),
    otherNow: aSchedule(uid, -1, { routineId: 'drops' }),
    ancient: aSchedule(uid, -9 * 24 * 60, { routineId: 'salve' }),
    timedOut: aSchedule(uid, -3, { routineId: 'tea', status: 'timeout' })
  };
  const path = (name: string) => `routineSchedules/${uid}-${name}`;
  for (const [name, schedule] of Object.entries(schedules)) await backend.documents.set(path(name), schedule);
  await openCareData(page);

  await setLine(context, 'off');
  await page.evaluate((knownId) => {
    const answer = { scheduleId: null, userAction: 'taken' as const, status: null, deviceId: 'phone' };
    const respondedAt = Date.now();
    careData.queueOfflineResponse({ ...answer, routineId: 'pills', respondedAt });
    careData.queueOfflineResponse({ ...answer, routineId: 'pills', respondedAt: respondedAt + 5000 });
    careData.queueOfflineResponse({ ...answer, routineId: 'drops', scheduleId: knownId, respondedAt });
    careData.queueOfflineResponse({ ...answer, routineId: 'tea', respondedAt });
    careData.queueOfflineResponse({ ...answer, routineId: 'salve', respondedAt: respondedAt - 8 * 86_400_000 });
  }, `${uid}-otherNow`);
  await setLine(context, 'good');

  await expect.poll(() => page.evaluate(() => careData.read('offlineResponseQueue')), { timeout: 15_000 }).toEqual([]);
  const answers = await Promise.all(
    Object.keys(schedules).map(async (name) => [name, (await backend.documents.get(path(name)))!.userAction])
  );
  expect(Object.fromEntries(answers)).toEqual({
    yesterday: 'taken',
    now: 'taken',
    tomorrow: 'none',
    otherNow: 'taken',
    ancient: 'none',
    timedOut: 'none'
  });
  expect((await backend.documents.get(path('now')))!.deviceDetails).toMatchObject({
    phone: { response: 'acknowledged' }
  });
});

test('a caregiver who manages a senior starts without a network, and all is there', async ({
  newPerson,
  backend,
  allowErrors
}) => {
  allowErrors(/ERR_FAILED/, /Could not reach Cloud Firestore backend/);
  test.slow();
  const [senior, caregiver, other] = await Promise.all([
    newPerson({ role: 'senior', profile: { nickname: 'Margaret' } }),
    newPerson({ role: 'caregiver', profile: { nickname: 'Ben' } }),
    newPerson({ role: 'caregiver', profile: { nickname: 'Clara' } })
  ]);
  const linkTo = (caregiverProfileId: string) => `${senior.uid}_${caregiverProfileId}`;
  for (const { uid } of [caregiver, other]) {
    const createdAt = minutesFromNow(uid === other.uid ? -1 : -2);
    await backend.documents.set(`profileLinks/${linkTo(uid)}`, aLink(senior.uid, uid, { createdAt }));
  }
  await backend.documents.set(`routines/${senior.uid}`, aRoutine(senior.uid));

  const { page } = caregiver;
  const shown = () =>
    page.evaluate(() => ({
      links: careData.read<ProfileLink[]>('profileLinks').map((link) => link.resolvedNickname),
      managed: careData.read<ProfileLink | null>('activeSeniorLink')?.resolvedNickname,
      routines: careData.read<Routine[]>('routines').map((routine) => routine.title)
    }));
  await openCareData(page);
  await expect.poll(shown).toMatchObject({ links: ['Margaret'] });
  await page.evaluate(
    ([seniorId, linkId]) => {
      careData.activeSeniorProfileLinkId.set(linkId!);
      careData.activeSeniorProfileId.set(seniorId!);
    },
    [senior.uid, linkTo(caregiver.uid)]
  );
  const all = { links: ['Clara', 'Ben'], managed: 'Margaret', routines: ['Morning pills'] };
  await expect.poll(shown).toEqual(all);

  // The page itself comes from the device, as in the app; only the database is out of reach.
  const database = /google\.firestore|\/v1\/projects/;
  await cutOff(page, database);
  // From then on, the database answers by itself that nothing exists.
  const givenUp = page.waitForEvent('console', (message) => /Could not reach/.test(message.text()));
  await openCareData(page);
  await backend.documents.update(`routines/${senior.uid}`, { title: 'Evening pills' });
  await givenUp;
  await page.waitForTimeout(500);
  expect(await shown()).toEqual(all);
  expect(await page.evaluate(() => careData.fewestRoutines())).toBe(1);

  await page.unroute(database);
  await page.evaluate(() => window.dispatchEvent(new Event('online')));
  await expect.poll(shown, { timeout: 15_000 }).toEqual({ ...all, routines: ['Evening pills'] });
  expect(await page.evaluate(() => careData.fewestRoutines())).toBe(1);

  // A change of the own link leaves the other caregiver in the list; after the visit only the own link is left.
  await backend.documents.update(`profileLinks/${linkTo(caregiver.uid)}`, { title: 'My Ben' });
  await expect
    .poll(() => page.evaluate(() => careData.read<ProfileLink[]>('profileLinks').map((link) => link.title)))
    .toContain('My Ben');
  expect(await shown()).toMatchObject({ links: ['Clara', 'Ben'] });
  await page.evaluate(() => {
    careData.activeSeniorProfileId.set(null);
    careData.activeSeniorProfileLinkId.set(null);
  });
  await expect.poll(shown).toMatchObject({ links: ['Margaret'], routines: [] });
});

test('feed and journal go on page by page, and show new readings and entries at once', async ({
  newPerson,
  backend
}) => {
  const { page, uid } = await newPerson({ role: 'both' });
  const others = Array.from({ length: 10 }, (_, index) => `${uid}-${index}`);
  for (const seniorProfileId of others) {
    await backend.documents.set(`profileLinks/${seniorProfileId}_${uid}`, aLink(seniorProfileId, uid));
  }
  for (let index = 0; index < 27; index++) {
    // Some happen at the same moment.
    const time = minutesFromNow(-Math.floor(index / 4));
    const event = { type: 'taken', title: `Event ${index}`, subtitle: '', category: 'meds', createdAt: time };
    await backend.documents.set(`activityEvents/${uid}-${index}`, { ...event, seniorId: uid });
    await backend.documents.set(`caregiverNotes/${uid}-${index}`, {
      seniorProfileId: uid,
      caregiverProfileId: uid,
      occurredAt: time,
      isDeleted: false
    });
  }
  await backend.documents.set(`activityEvents/${uid}-other`, {
    seniorId: others[9],
    title: 'Newest',
    createdAt: minutesFromNow(1)
  });
  await openCareData(page);
  const events = () =>
    page.evaluate(() => careData.read<{ title: string }[]>('activityEvents').map((one) => one.title));
  const follow = (ids: string[]) => page.evaluate((ids) => void careData.syncActivityEvents(ids), ids);

  await follow([uid]);
  await expect.poll(events).toHaveLength(20);
  expect(await page.evaluate((id) => careData.loadMoreActivityEvents([id]), uid)).toBe(false);
  expect(new Set(await events()).size).toBe(27);
  await follow([uid, ...others]);
  await expect.poll(async () => (await events())[0]).toBe('Newest');
  expect(await events()).toHaveLength(20);

  const journal = await page.evaluate(async (id) => {
    await careData.fetchCaregiverNotes(id, id);
    const counts = [careData.read<unknown[]>('caregiverNotes').length];
    const note = { seniorProfileId: id, caregiverProfileId: id, category: 'symptom' as const, note: 'Coughs' };
    // It lies before the loaded page and comes again with the next, which is asked for twice.
    await careData.addCaregiverNote(
      { ...note, occurredAt: new Date(0), status: 'N', isDeleted: false },
      careData.createDraft()
    );
    const [hasMore] = await Promise.all([1, 2].map(() => careData.fetchMoreCaregiverNotes(id, id)));
    counts.push(careData.read<unknown[]>('caregiverNotes').length);
    const notes = careData.read<{ id: string; note?: string }[]>('caregiverNotes');
    return { counts, hasMore, ids: new Set(notes.map((one) => one.id)).size, last: notes.at(-1)!.note };
  }, uid);
  expect(journal).toEqual({ counts: [20, 28], hasMore: false, ids: 28, last: 'Coughs' });

  const weights = await page.evaluate(async (id) => {
    const shown = () =>
      ['vitalReadings', 'overviewVitalReadings', 'weightOverviewReadings'].map((name) =>
        careData.read<VitalReading[]>(name as 'vitalReadings').map((reading) => reading.weight)
      );
    const reading = { seniorProfileId: id, recordedByProfileId: id, recordedByRole: 'senior' as const, status: 'N' };
    const readingId = await careData.addVitalReading(
      {
        ...reading,
        type: 'weight',
        weight: 70,
        unit: 'kg',
        measuredAt: new Date(),
        note: '',
        isDeleted: false
      },
      careData.createDraft()
    );
    const added = shown();
    // A time as local storage gives it back must be stored as a time, or the reading is found no more.
    const measuredAt = { seconds: Math.floor(Date.now() / 1000), nanoseconds: 0 };
    await careData.updateVitalReading(readingId, { weight: 71, measuredAt, pulse: undefined });
    await careData.fetchVitalReadings(id, 'weight', 7);
    const changed = shown();
    await careData.deleteAllVitalReadingsByType(id, 'weight');
    return [added, changed, shown()];
  }, uid);
  expect(weights).toEqual([
    [[70], [70], [70]],
    [[71], [71], [71]],
    [[], [], []]
  ]);
});

test('two thousand occurrences and a thousand readings never hold up the page', async ({
  newPerson,
  backend,
  allowErrors
}) => {
  // The bare records below are completed by whoever reads them; only the backend may do so with these.
  allowErrors(/403 .*documents:commit/);
  test.slow();
  const { page, uid } = await newPerson({ role: 'senior' });
  const types = ['weight', 'heart-rate-pulse', 'blood-sugar-glucose', 'body-temperature'];
  const writes = [
    ...Array.from(
      { length: 2000 },
      (_, index) => () =>
        backend.documents.set(`routineSchedules/${uid}-${index}`, {
          ...aSchedule(uid, -index, { status: 'executed', userAction: 'taken' }),
          deviceDetails: { phone: { deviceType: 'mobile', deviceName: 'Phone', response: 'acknowledged' } }
        })
    ),
    ...Array.from(
      { length: 1000 },
      (_, index) => () =>
        backend.documents.set(`vitalReadings/${uid}-${index}`, {
          seniorProfileId: uid,
          type: types[index % types.length],
          measuredAt: minutesFromNow(-index),
          isDeleted: false,
          status: 'N',
          note: ''
        })
    )
  ];
  while (writes.length) await Promise.all(writes.splice(0, 100).map((write) => write()));
  await openCareData(page);

  const load = () =>
    page.evaluate(async (seniorId) => {
      const blocked: number[] = [];
      const observer = new PerformanceObserver((list) =>
        blocked.push(...list.getEntries().map((task) => task.duration))
      );
      observer.observe({ type: 'longtask' });
      const start = new Date(Date.now() - 7 * 86_400_000);
      await careData.fetchRoutineSchedules('pills', seniorId, start, new Date());
      await careData.fetchAllVitalReadings(seniorId, 90);
      await new Promise((resolve) => setTimeout(resolve, 200));
      observer.disconnect();
      return {
        blocked,
        schedules: careData.read<{ inRange: RoutineSchedule[] }>('routineSchedules').inRange.length,
        readings: careData.read<VitalReading[]>('overviewVitalReadings').length
      };
    }, uid);
  // Other tests run beside this one and take their share, so it may take some tries. Tasks count from 50 ms on.
  await expect.poll(load, { timeout: 30_000 }).toEqual({ blocked: [], schedules: 2000, readings: 1000 });
});

import { get, type Writable } from 'svelte/store';
import { errorReporter } from '#lib/multi/utils/clientError.ts';
import { timeUnits } from '#lib/multi/utils/constants.ts';
import { addDays, midnightDaysAgo } from '#lib/multi/utils/days.ts';
import { delay } from '#lib/multi/utils/time.ts';
import { completeMilestone, logAnalyticsEvent } from '../services/analytics.ts';
import type { QueryApi } from '../services/backend.ts';
import { clockOf } from '../records/clocks.ts';
import {
  bpOverviewReadings,
  glucoseOverviewReadings,
  heartRateOverviewReadings,
  otherOverviewReadings,
  overviewVitalReadings,
  profile,
  spo2OverviewReadings,
  temperatureOverviewReadings,
  vitalReadings,
  weightOverviewReadings
} from '../records/declarations.ts';
import { inTime } from '../services/inTime.ts';
import { keepOnly } from '../services/lastKnown.ts';
import { fetchWholeList, listenToList, type ListSource } from '../services/listen.ts';
import { normalizeVitalReading } from '../records/normalizers.ts';
import { forgetAtSignOut, personalStore, rememberSession } from '../records/session.ts';
import { toMillis } from '../records/times.ts';
import type { VitalReading, VitalType } from '../records/types.ts';
import { vitalTypes } from './vitalKinds.ts';
import { addRecord, softDelete, updateRecord, type Draft } from '../services/writes.ts';

const clientError = errorReporter('_root_/stores/vitalReadings');

/** The last seven days of each kind. */
export const kindCaches: Record<VitalType, Writable<VitalReading[]>> = {
  'blood-pressure-pulse': bpOverviewReadings,
  'blood-sugar-glucose': glucoseOverviewReadings,
  'heart-rate-pulse': heartRateOverviewReadings,
  weight: weightOverviewReadings,
  'body-temperature': temperatureOverviewReadings,
  'oxygen-saturation': spo2OverviewReadings,
  other: otherOverviewReadings
};
export const tvVitalTypes: VitalType[] = [
  'blood-sugar-glucose',
  'heart-rate-pulse',
  'blood-pressure-pulse',
  'body-temperature',
  'oxygen-saturation',
  'weight'
];

const overviewLists = [overviewVitalReadings, ...Object.values(kindCaches)];
const allLists = [vitalReadings, ...overviewLists];

/** A senior's, once a caregiver no longer manages them. */
export function forgetReadings(): void {
  for (const list of allLists) list.set([]);
  vitalsOverviewLoadedOnce.reset();
}

/** The midnight with which the senior's day began that lies so many days before her today. */
function startOfDays(seniorId: string, days: number): Date {
  const clock = clockOf(seniorId);
  return clock.momentOf(addDays(clock.today, -days), '00:00');
}

type Period = { type?: VitalType; from: Date; to?: Date; order?: 'asc' | 'desc' };

/** A senior's readings for one of the functions below, whose name a failed write-back is reported under. */
function readings(reader: string, seniorId: string, { type, from, to, order = 'desc' }: Period) {
  return {
    query: ({ db, collection, query, where, orderBy }: QueryApi) =>
      query(
        collection(db, 'vitalReadings'),
        where('seniorProfileId', '==', seniorId),
        where('isDeleted', '==', false),
        ...(type ? [where('type', '==', type)] : []),
        where('measuredAt', '>=', from),
        ...(to ? [where('measuredAt', '<=', to)] : []),
        orderBy('measuredAt', order)
      ),
    normalize: normalizeVitalReading,
    onWriteBackFailed: (error, readingId) =>
      clientError(error, `${reader}.migrateWriteback`, undefined, { params: { readingId } })
  } satisfies ListSource<VitalReading>;
}

/** The newest read for each list. An older one may answer later, about another person or period. */
const newestReads = new Map<Writable<VitalReading[]>, symbol>();
forgetAtSignOut(() => newestReads.clear());

/** Starts a read for lists, which keep only this senior's readings meanwhile. Tells later whether it may fill one. */
function claim(seniorId: string, lists: Writable<VitalReading[]>[]) {
  const read = Symbol();
  for (const list of lists) {
    newestReads.set(list, read);
    keepOnly(list, (reading) => reading.seniorProfileId === seniorId);
  }
  return (list: Writable<VitalReading[]>) => newestReads.get(list) === read;
}

let changeCount = 0;

/** Reads again when this device changed a reading meanwhile: the answer would bring back what was deleted. */
async function fetchCurrent(reader: string, seniorId: string, periods: Period[]): Promise<VitalReading[]> {
  const before = changeCount;
  const lists = await Promise.all(periods.map((period) => fetchWholeList(readings(reader, seniorId, period))));
  return before === changeCount ? lists.flat() : fetchCurrent(reader, seniorId, periods);
}

/*
 * The three reads below give false when they fail, and then leave their lists as they are: a failure says nothing about
 * the readings. Of two reads for one list the later one counts, whichever answer comes first.
 */

/** The readings of one kind, into `vitalReadings`. */
export async function fetchVitalReadingsByDateRange(
  seniorId: string,
  type: VitalType,
  from: Date,
  to: Date
): Promise<boolean> {
  const mayFill = claim(seniorId, [vitalReadings]);
  keepOnly(vitalReadings, (reading) => reading.type === type);
  try {
    const records = await fetchCurrent('fetchVitalReadingsByDateRange', seniorId, [{ type, from, to }]);
    if (mayFill(vitalReadings)) vitalReadings.set(records);
    return true;
  } catch (error) {
    const params = { seniorUid: seniorId, type, startDate: from.toISOString(), endDate: to.toISOString() };
    clientError(error, 'fetchVitalReadingsByDateRange', undefined, { params });
    if (mayFill(vitalReadings) && !get(vitalReadings).length) {
      vitalReadings.set(get(kindCaches[type]).filter((reading) => reading.seniorProfileId === seniorId));
    }
    return false;
  }
}

/** The last days of one kind, into its cache. A table beside them keeps the period that it shows. */
export async function fetchVitalReadings(seniorId: string, type: VitalType, days: number): Promise<boolean> {
  const cache = kindCaches[type];
  const mayFill = claim(seniorId, [cache]);
  try {
    const records = await fetchCurrent('fetchVitalReadings', seniorId, [{ type, from: startOfDays(seniorId, days) }]);
    if (mayFill(cache)) cache.set(records);
    return true;
  } catch (error) {
    clientError(error, 'fetchVitalReadings', undefined, { params: { seniorUid: seniorId, type, days } });
    return false;
  }
}

/** The senior whose overview has been read since the app started. Only then does an empty one mean "no readings". */
export const vitalsOverviewLoadedOnce = personalStore('');

/** The readings of all kinds, into the overview's lists. */
export async function fetchAllVitalReadings(seniorId: string, days: number): Promise<boolean> {
  const mayFill = claim(seniorId, overviewLists);
  if (get(vitalsOverviewLoadedOnce) !== seniorId) vitalsOverviewLoadedOnce.reset();
  try {
    const from = startOfDays(seniorId, days);
    const periods = vitalTypes.map((type) => ({ type, from }));
    const records = await fetchCurrent('fetchAllVitalReadings', seniorId, periods);
    if (!mayFill(overviewVitalReadings)) return true;
    overviewVitalReadings.set(records);
    vitalsOverviewLoadedOnce.set(seniorId);
    const weekStart = startOfDays(seniorId, 7).getTime();
    for (const type of vitalTypes) {
      // Each list is also written to storage; all at once would hold up the page.
      await delay(0);
      if (!mayFill(kindCaches[type])) continue;
      kindCaches[type].set(records.filter((one) => one.type === type && toMillis(one.measuredAt) >= weekStart));
    }
    return true;
  } catch (error) {
    clientError(error, 'fetchAllVitalReadings', undefined, { params: { seniorUid: seniorId, days } });
    return false;
  }
}

/** A senior's readings of one of her days, live, oldest first. */
export function subscribeDayVitals(
  seniorProfileId: string,
  date: Date,
  onChange: (readings: VitalReading[]) => void
): () => void {
  const period = clockOf(seniorProfileId).span(date, date);
  const source = readings('subscribeDayVitals', seniorProfileId, { ...period, order: 'asc' });
  return listenToList(source, onChange, (error) => {
    clientError(error, 'subscribeDayVitals', undefined, { params: { seniorProfileId, date: date.toISOString() } });
    onChange([]);
  });
}

const pauseAfterFailure = 30 * timeUnits.SECOND;

/**
 * The last seven days of what a TV shows, live, one list a kind, newest first. A listener that fails says nothing about
 * its kind and starts again, as nobody is there to ask for that. `onLive` tells whether all are in touch with the server.
 */
export function subscribeTvVitals(
  seniorProfileId: string,
  onChange: (type: VitalType, readings: VitalReading[]) => void,
  onLive: (isLive: boolean) => void
): () => void {
  const from = midnightDaysAgo(7);
  const live: Partial<Record<VitalType, boolean>> = {};
  const failed = new Set<VitalType>();
  const stops = new Map<VitalType, () => void>();

  function listen(type: VitalType): void {
    function setLive(isLive: boolean): void {
      live[type] = isLive;
      onLive(tvVitalTypes.every((one) => live[one]));
    }
    function handleFailure(error: Error): void {
      // One report until it has worked again.
      if (live[type] || !failed.has(type))
        clientError(error, 'subscribeTvVitals', undefined, { params: { seniorProfileId, type } });
      failed.add(type);
      setLive(false);
      const timer = setTimeout(() => listen(type), pauseAfterFailure);
      stops.set(type, () => clearTimeout(timer));
    }
    const source = { ...readings('subscribeTvVitals', seniorProfileId, { type, from }), onLive: setLive };
    const stop = listenToList(source, (list) => onChange(type, list), handleFailure);
    stops.set(type, stop);
  }

  tvVitalTypes.forEach(listen);
  return () => stops.forEach((stop) => stop());
}

export type NewVitalReading = Omit<VitalReading, 'id' | 'createdAt' | 'updatedAt'>;

/** Stores a reading; the lists show it at once. `draft` is the form's `createDraft()`. */
export async function addVitalReading(reading: NewVitalReading, draft: Draft): Promise<string> {
  const isSameSession = rememberSession();
  let id: string;
  try {
    id = await addRecord('vitalReadings', reading, draft);
  } catch (error) {
    clientError(error, 'addVitalReading', undefined, { params: { type: reading.type } });
    throw error;
  }
  if (!id || !isSameSession()) return id;
  void logAnalyticsEvent('add_vitals', { type: reading.type });
  for (const member of new Set([reading.seniorProfileId, get(profile)?.id])) void completeMilestone('AV', member);
  changeCount++;
  const now = new Date();
  const added: VitalReading = { ...reading, id, createdAt: now, updatedAt: now };
  for (const list of [vitalReadings, overviewVitalReadings, kindCaches[reading.type]]) {
    list.update((records) => [added, ...records.filter((record) => record.id !== id)]);
  }
  return id;
}

export async function updateVitalReading(readingId: string, changes: Partial<NewVitalReading>): Promise<void> {
  try {
    await updateRecord('vitalReadings', readingId, changes);
  } catch (error) {
    clientError(error, 'updateVitalReading', undefined, { params: { readingId } });
    throw error;
  }
  changeCount++;
  for (const list of allLists) {
    list.update((records) => records.map((one) => (one.id === readingId ? { ...one, ...changes } : one)));
  }
}

function removeFromLists(ids: string[]): void {
  changeCount++;
  const removed = new Set(ids);
  for (const list of allLists) keepOnly(list, ({ id }) => !removed.has(id));
}

export async function deleteVitalReading(readingId: string): Promise<void> {
  try {
    await softDelete('vitalReadings', [readingId]);
  } catch (error) {
    clientError(error, 'deleteVitalReading', undefined, { params: { readingId } });
    throw error;
  }
  removeFromLists([readingId]);
}

/** Deletes all of a senior's readings of a kind, however old; gives their number. */
export async function deleteAllVitalReadingsByType(seniorId: string, type: VitalType): Promise<number> {
  try {
    const records = await inTime(() =>
      fetchWholeList<VitalReading>({
        query: ({ db, collection, query, where }) =>
          query(
            collection(db, 'vitalReadings'),
            where('seniorProfileId', '==', seniorId),
            where('isDeleted', '==', false),
            where('type', '==', type)
          )
      })
    );
    const ids = records.map(({ id }) => id);
    await softDelete('vitalReadings', ids);
    removeFromLists(ids);
    return ids.length;
  } catch (error) {
    clientError(error, 'deleteAllVitalReadingsByType', undefined, { params: { seniorUid: seniorId, type } });
    throw error;
  }
}

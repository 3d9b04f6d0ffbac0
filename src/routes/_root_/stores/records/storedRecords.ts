import { isLike } from '#lib/multi/utils/plainData.ts';
import * as stores from './declarations.ts';
import {
  normalizeDevice,
  normalizeProfile,
  normalizeProfileLink,
  normalizeRoutine,
  normalizeRoutineSchedule,
  normalizeVitalReading,
  type Normalized,
  type StoredRecord
} from './normalizers.ts';
import type { ProfileLink } from './types.ts';

/*
 * What a former release has stored on this device, or stores from another tab, may lack fields like what lies in the
 * database, and is completed in the same way. Whatever shows members' records imports this module; the public pages do
 * without it.
 */

const completer =
  <Kind>(normalize: (stored: StoredRecord) => Normalized<Kind>) =>
  (record: Kind): Kind =>
    normalize(record as StoredRecord).data;

const completeProfile = completer(normalizeProfile);
const completeDevice = completer(normalizeDevice);
const completeRoutine = completer(normalizeRoutine);
const completeOccurrence = completer(normalizeRoutineSchedule);
const completeReading = completer(normalizeVitalReading);
const completeLink = (link: ProfileLink): ProfileLink => ({
  ...normalizeProfileLink(link).data,
  resolvedNickname: link.resolvedNickname ?? 'Unknown',
  resolvedPhotoUrl: link.resolvedPhotoUrl ?? null
});

stores.profile.completeWith((person) => person && completeProfile(person));
stores.activeSeniorProfile.completeWith((person) => person && completeProfile(person));
stores.activeSeniorLink.completeWith((link) => link && completeLink(link));
stores.profileLinks.completeWith((links) => links.map(completeLink));
stores.linkedDevices.completeWith((devices) => devices.map(completeDevice));
stores.routines.completeWith((routines) => routines.map(completeRoutine));
for (const store of [
  stores.overviewVitalReadings,
  stores.bpOverviewReadings,
  stores.glucoseOverviewReadings,
  stores.heartRateOverviewReadings,
  stores.weightOverviewReadings,
  stores.temperatureOverviewReadings,
  stores.spo2OverviewReadings,
  stores.otherOverviewReadings
]) {
  store.completeWith((readings) => readings.map(completeReading));
}

/** A part of another kind is fetched again. */
const partsLike = <Part>(like: unknown, parts: Record<string, Part>) =>
  Object.entries(parts).filter(([, part]) => isLike(like, part));

stores.deviceCache.completeWith((cache) => Object.fromEntries(partsLike([{ deviceId: '' }], cache)));
stores.dayCache.completeWith((cache) =>
  Object.fromEntries(
    partsLike({ schedules: [{ id: '' }], vitals: [{ id: '' }] }, cache).map(([day, { schedules, vitals }]) => [
      day,
      { schedules: schedules.map(completeOccurrence), vitals: vitals.map(completeReading) }
    ])
  )
);

import { derived, get, writable } from 'svelte/store';
import { deviceId } from '#lib/app-template/stores/model.ts';
import { persistedSyncStore } from '#lib/multi/reimplement/persistedStore.ts';
import { isNative } from '#lib/multi/utils/native.ts';
import type {
  ActivityCategory,
  ActivityEvent,
  CaregiverNote,
  DeviceRecord,
  OfflineResponse,
  PendingProfileDetails,
  Profile,
  ProfileLink,
  Routine,
  RoutineSchedule,
  User,
  VitalReading
} from './types.ts';

/*
 * The stores that mirror the care circle's records. This module must stay free of the database's code: pages import
 * it before their first paint. Whatever is added here belongs to a person, unless it says otherwise, and is emptied
 * at sign-out (`resetAllUserState`).
 */

/** Devices that ring for the senior on screen. */
export const linkedDevices = persistedSyncStore<DeviceRecord[]>('stores.tvLink.linkedTvDevices', []);
/** The device list has been received at least once. */
export const linkedDevicesSynced = persistedSyncStore<boolean>('stores.tvLink.linkedTvDevicesSynced', false);
/** This browser's own device id. It stays with the device, whoever signs in. */
export const webDeviceId = persistedSyncStore<string>('stores.tvLink.webDeviceId', '');
export const currentDeviceId = derived([deviceId, webDeviceId], ([native, web]) => (isNative ? native : web));

/** Routines of the senior on screen, in display order. */
export const routines = persistedSyncStore<Routine[]>('stores.routines', []);
/** Off while the first answer about somebody's routines is on its way: an empty list means nothing yet. */
export const areRoutinesKnown = writable(get(routines).length > 0);
export const offlineResponseQueue = persistedSyncStore<OfflineResponse[]>('stores.offlineResponseQueue', []);
/** Occurrences of the routine whose history is open. */
export const routineSchedules = writable<{ inRange: RoutineSchedule[]; pinnedUpcoming: RoutineSchedule[] }>({
  inRange: [],
  pinnedUpcoming: []
});
export const routineSchedulesLoading = writable(false);
/** The days of the plan as they were last seen, by senior and date: they show at once when the plan opens again. */
export const dayCache = persistedSyncStore<Record<string, { schedules: RoutineSchedule[]; vitals: VitalReading[] }>>(
  'stores.viewContent.dayCache:v2',
  {},
  { storage: 'session' }
);

/** Readings of the open vitals page, newest first. */
export const vitalReadings = writable<VitalReading[]>([]);
export const overviewVitalReadings = persistedSyncStore<VitalReading[]>('tovira.vitals.overview:v1', []);
export const bpOverviewReadings = persistedSyncStore<VitalReading[]>('tovira.vitals.bp.overview:v1', []);
export const glucoseOverviewReadings = persistedSyncStore<VitalReading[]>('tovira.vitals.glucose.overview:v1', []);
export const heartRateOverviewReadings = persistedSyncStore<VitalReading[]>('tovira.vitals.heartRate.overview:v1', []);
export const weightOverviewReadings = persistedSyncStore<VitalReading[]>('tovira.vitals.weight.overview:v1', []);
export const temperatureOverviewReadings = persistedSyncStore<VitalReading[]>(
  'tovira.vitals.temperature.overview:v1',
  []
);
export const spo2OverviewReadings = persistedSyncStore<VitalReading[]>('tovira.vitals.spo2.overview:v1', []);
export const otherOverviewReadings = persistedSyncStore<VitalReading[]>('tovira.vitals.other.overview:v1', []);

/** The signed-in identity. Only the app shell writes it. */
export const user = persistedSyncStore<User | null>('stores.auth.user', null);
export const currentAuthTab = writable<'register' | 'login'>('register');
export const isGoogleAuthLoading = writable(false);
/** The user is leaving on purpose: stores that empty meanwhile are no reason for a message. */
export const isLoggingOut = writable(false);
export const isLoggedIn = derived(user, (identity) => identity !== null);
export const isAuthLoading = derived(isGoogleAuthLoading, (isLoading) => isLoading);

export const profile = persistedSyncStore<Profile | null>('stores.profile', null);
export const isCaregiverMode = persistedSyncStore<boolean>('stores.profile.isCaregiverMode', false);
/** The senior that a caregiver manages right now. */
export const activeSeniorProfileId = persistedSyncStore<string | null>('stores.profile.activeSeniorProfileId', null);
export const activeSeniorProfile = persistedSyncStore<Profile | null>('stores.profile.activeSeniorProfile', null);
export const pendingProfileDetails = writable<PendingProfileDetails | null>(null);

/** Links of the signed-in user, and of the managed senior, newest first. */
export const profileLinks = persistedSyncStore<ProfileLink[]>('stores.profileLinks', []);
export const activeSeniorProfileLinkId = persistedSyncStore<string | null>(
  'stores.profileLinks.activeSeniorProfileLinkId',
  null
);
export const activeSeniorLink = persistedSyncStore<ProfileLink | null>('stores.profileLinks.activeSeniorLink', null);

/** The activity feed, newest first. */
export const activityEvents = writable<ActivityEvent[]>([]);
export const activityEventsLoading = writable(true);
/** Filters of the feed; null shows all. */
export const activeActivityCategory = writable<ActivityCategory | null>(null);
export const activeActivitySeniorId = writable<string | null>(null);

/** The loaded part of the open care journal, newest first. */
export const caregiverNotes = persistedSyncStore<CaregiverNote[]>('tovira.caregiverNotes:v1', []);
export const hasMoreNotes = writable(true);

/** Whether weights and temperatures are shown in imperial units. */
export const isImperial = derived(
  [activeSeniorProfile, profile],
  ([managed, own]) => (managed ?? own)?.metricSystemId === 1
);

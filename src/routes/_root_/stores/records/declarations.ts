import { derived, get, writable } from 'svelte/store';
import { deviceId, isTvDevice } from '#lib/app-template/stores/model.ts';
import { persistedSyncStore } from '#lib/multi/reimplement/persistedStore.ts';
import { isNative } from '#lib/multi/utils/native.ts';
import { personal, personalStore } from './session.ts';
import type {
  ActivityCategory,
  ActivityEvent,
  CaregiverNote,
  DeviceRecord,
  DeviceSummary,
  OfflineResponse,
  PendingProfileDetails,
  Profile,
  ProfileLink,
  Routine,
  RoutineSchedule,
  StandingMessage,
  User,
  VitalReading
} from './types.ts';

/*
 * The stores that mirror the care circle's records. This module must stay free of the database's code: pages import
 * it before their first paint.
 */

/**
 * A store of the signed-in person that survives a reload. All of them stand in this module, which every page loads:
 * one that was declared elsewhere would stay in storage after a sign-out from a page that doesn't know it.
 */
const personalPersistedStore: typeof persistedSyncStore = (...given) => personal(persistedSyncStore(...given));
const personalId = (key: string) => personalPersistedStore<string | null>(key, null, { like: '' });
const personalList = <Kind extends { id: string }>(key: string, options = {}) =>
  personalPersistedStore<Kind[]>(key, [], { like: [{ id: '' }], ...options });

/** The signed-in identity. Only the app shell writes it. */
export const user = persistedSyncStore<User | null>('stores.auth.user', null, { like: { uid: '', providerData: [] } });
export const currentAuthTab = writable<'register' | 'login'>('register');
export const isGoogleAuthLoading = writable(false);
/** The user is leaving on purpose: stores that empty meanwhile are no reason for a message. */
export const isLoggingOut = writable(false);
/**
 * False from a sign-out until the identity service tells this tab of the next sign-in. Another tab's reaches the stores
 * before, and until then the database refuses whatever is asked in that person's name.
 */
export const isIdentityHere = writable(true);
export const isLoggedIn = derived(user, (identity) => identity !== null);
export const isAuthLoading = derived(isGoogleAuthLoading, (isLoading) => isLoading);

export const profile = personalPersistedStore<Profile | null>('stores.profile', null, {
  like: { isSenior: false, isCaregiver: false } // An old one may not hold its own id.
});
export const isCaregiverMode = personalPersistedStore<boolean>('stores.profile.isCaregiverMode', false);
/** The senior that a caregiver manages right now. */
export const activeSeniorProfileId = personalId('stores.profile.activeSeniorProfileId');
export const activeSeniorProfile = personalPersistedStore<Profile | null>('stores.profile.activeSeniorProfile', null, {
  like: { id: '' }
});

/** The person on screen: the senior that a caregiver manages, else oneself. Empty while nobody is signed in. */
export const subjectId = derived(
  [activeSeniorProfileId, profile, user],
  ([managedId, own, identity]) => managedId || own?.id || identity?.uid || ''
);
/** That person's profile. Null until it has come: neither the caregiver's nor a former senior's stands in for it. */
export const subjectProfile = derived(
  [activeSeniorProfileId, activeSeniorProfile, profile],
  ([managedId, managed, own]) => (managedId ? (managed?.id === managedId ? managed : null) : own)
);
/** The senior whose routines and devices are kept live; null for a caregiver who manages nobody. */
export const followedSeniorId = derived([activeSeniorProfileId, profile, user], ([managedId, own, identity]) =>
  identity ? (managedId ?? (own?.isSenior ? identity.uid : null)) : null
);
export const isSubjectLoaded = derived(subjectProfile, (person) => person !== null);

export const pendingProfileDetails = writable<PendingProfileDetails | null>(null);

/** Links of the signed-in user, and of the managed senior, newest first. */
export const profileLinks = personalList<ProfileLink>('stores.profileLinks');
/** Who cared for the signed-in senior when this device last looked; null before the first time. */
export const knownCaregivers = personalPersistedStore<{ id: string; name: string }[] | null>(
  'stores.profileLinks.knownCaregivers',
  null,
  { like: [{ id: '', name: '' }] }
);
/** The links to the seniors whom the user follows. One that the senior has paused is among them. */
export const activeLinks = derived([profileLinks, user], ([links, identity]) =>
  links.filter((link) => link.caregiverProfileId === identity?.uid && !link.isDisabledByCaregiver)
);
export const activeSeniorProfileLinkId = personalId('stores.profileLinks.activeSeniorProfileLinkId');
export const activeSeniorLink = personalPersistedStore<ProfileLink | null>(
  'stores.profileLinks.activeSeniorLink',
  null,
  { like: { id: '' } }
);

/** Devices that ring for the senior on screen. */
export const linkedDevices = personalPersistedStore<DeviceRecord[]>('stores.tvLink.linkedTvDevices', [], {
  like: [{ deviceId: '' }]
});
/** The device list has been received at least once. */
export const linkedDevicesSynced = personalPersistedStore<boolean>('stores.tvLink.linkedTvDevicesSynced', false);
/** The devices of a caregiver's seniors as they were last seen, by senior. */
export const deviceCache = personalPersistedStore<Record<string, DeviceSummary[]>>(
  'stores.caregiverDashboard.deviceCache',
  {}
);
/** This browser's own device id. It stays with the device, whoever signs in. */
export const webDeviceId = persistedSyncStore<string>('stores.tvLink.webDeviceId', '');
export const currentDeviceId = derived([deviceId, webDeviceId], ([native, web]) => (isNative ? native : web));
/** A TV's anonymous sign-in, which is also the id of its device record; empty until it has signed in. */
export const anonUid = persistedSyncStore<string>('stores.tvDevice.anonUid', '');
/** The device record in whose name native alarms ring and are answered. */
export const alarmDeviceId = derived([isTvDevice, anonUid, currentDeviceId], ([isTv, tv, own]) => (isTv ? tv : own));

/** Routines of the senior on screen, in display order. */
export const routines = personalList<Routine>('stores.routines');
/** Off while the first answer about somebody's routines is on its way: an empty list means nothing yet. */
export const areRoutinesKnown = writable(get(routines).length > 0);
/** Whose routines `routines` holds by the server's own word; null while it is a former visit's list, or none. */
export const routinesOwnerId = personalStore<string | null>(null);
export const offlineResponseQueue = personalPersistedStore<OfflineResponse[]>('stores.offlineResponseQueue', [], {
  like: [{ respondedAt: 0 }]
});
/** What was told while perhaps nobody was looking, newest first. */
export const standingMessages = personalList<StandingMessage>('stores.standingMessages', {
  like: [{ id: '', text: '', at: 0 }]
});
/** Where each senior lives, as her routines and her own devices tell. */
export const seniorZones = personalPersistedStore<
  Record<string, Partial<Record<'routines' | 'devices' | 'visits', string>>>
>('stores.seniorZones', {});
/** Occurrences of the routine whose history is open. */
export const routineSchedules = personalStore<{ inRange: RoutineSchedule[]; pinnedUpcoming: RoutineSchedule[] }>({
  inRange: [],
  pinnedUpcoming: []
});
export const routineSchedulesLoading = writable(false);
/** The days of the plan as they were last seen, by senior and date: they show at once when the plan opens again. */
export const dayCache = personalPersistedStore<
  Record<string, { schedules: RoutineSchedule[]; vitals: VitalReading[] }>
>('stores.viewContent.dayCache:v2', {}, { storage: 'session' });
/** The figures of the week as they were last counted; `weekKey` names the senior and the week's Sunday. */
export const weeklyStreakCache = personalPersistedStore<{
  percent: number;
  missed: number;
  total: number;
  weekKey: string;
} | null>('stores.viewContent.weeklyStreak:v2', null, {
  storage: 'session',
  like: { percent: 0, missed: 0, total: 0, weekKey: '' }
});
/** The link to the senior whose health report was chosen last. */
export const lastReportLinkId = personalId('stores.reports.lastSelectedLinkId');

/** Readings of the open vitals page, newest first. */
export const vitalReadings = personalStore<VitalReading[]>([]);
export const overviewVitalReadings = personalList<VitalReading>('tovira.vitals.overview:v1');
export const bpOverviewReadings = personalList<VitalReading>('tovira.vitals.bp.overview:v1');
export const glucoseOverviewReadings = personalList<VitalReading>('tovira.vitals.glucose.overview:v1');
export const heartRateOverviewReadings = personalList<VitalReading>('tovira.vitals.heartRate.overview:v1');
export const weightOverviewReadings = personalList<VitalReading>('tovira.vitals.weight.overview:v1');
export const temperatureOverviewReadings = personalList<VitalReading>('tovira.vitals.temperature.overview:v1');
export const spo2OverviewReadings = personalList<VitalReading>('tovira.vitals.spo2.overview:v1');
export const otherOverviewReadings = personalList<VitalReading>('tovira.vitals.other.overview:v1');

/** The activity feed, newest first. */
export const activityEvents = personalStore<ActivityEvent[]>([]);
export const activityEventsLoading = personalStore(true);
/** The feed was refused, or no answer has come for too long: what the list lacks means nothing. */
export const hasActivityFailed = personalStore(false);
export const hasMoreEvents = personalStore(false);
/** Filters of the feed; null shows all. */
export const activeActivityCategory = personalStore<ActivityCategory | null>(null);
export const activeActivitySeniorId = personalStore<string | null>(null);

/** The loaded part of the open care journal, newest first. Another tab has got to another page of it. */
export const caregiverNotes = personalList<CaregiverNote>('tovira.caregiverNotes:v1', { followsOtherTabs: false });
export const hasMoreNotes = personalStore(true);
/** The link whose journal was opened last. */
export const lastJournalLinkId = personalId('stores.caregiverNotes.lastSelectedLinkId');

/** Whether weights and temperatures are shown in imperial units. */
export const isImperial = derived(subjectProfile, (person) => person?.metricSystemId === 1);

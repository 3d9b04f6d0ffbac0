import { get } from 'svelte/store';
import { timeUnits } from '#lib/multi/utils/constants.ts';
import { isNative } from '#lib/multi/utils/native.ts';
import { hasBackend, loadReads } from './backend.ts';
import { transact } from './writes.ts';
import { profile } from '../records/declarations.ts';
import type { StoredRecord } from '../records/normalizers.ts';
import { toMillis } from '../records/times.ts';
import type { MilestoneCode, Milestones, Profile, UserEngagement } from '../records/types.ts';

/*
 * Usage statistics and the ten first steps of a member. Both are extras: whatever fails here is only written to the
 * console, and no caller ever notices.
 */

const source = '[_root_/stores/analytics]';

type AnalyticsService = {
  setUserId(id: string | null): unknown;
  logEvent(name: string, parameters: Record<string, unknown>): unknown;
};

async function openNative(): Promise<AnalyticsService | null> {
  try {
    const { Analytics } = await import('#lib/app-template/plugins/analytics.ts');
    await Analytics.setEnabled({ enabled: true });
    return {
      setUserId: (id) => Analytics.setUserId({ userId: id ?? '' }),
      logEvent: (name, params) => Analytics.logEvent({ name, params })
    };
  } catch (error) {
    console.warn(source, 'Native analytics init failed:', error);
    return null;
  }
}

async function openWeb(): Promise<AnalyticsService | null> {
  if (!hasBackend) return null;
  try {
    const { openAnalytics, logEvent, setUserId } = await import('./firebase/analytics.ts');
    const analytics = await openAnalytics();
    return (
      analytics && {
        setUserId: (id) => setUserId(analytics, id),
        logEvent: (name, parameters) => logEvent(analytics, name, parameters)
      }
    );
  } catch (error) {
    console.warn(source, 'Web analytics init failed:', error);
    return null;
  }
}

let opening: Promise<AnalyticsService | null> | undefined;
const openService = () => (opening ??= isNative ? openNative() : openWeb());

export async function initAnalytics(): Promise<void> {
  await openService();
}

export async function setAnalyticsUserId(id: string | null): Promise<void> {
  try {
    await (await openService())?.setUserId(id);
  } catch (error) {
    console.warn(source, 'setUserId failed:', error);
  }
}

export async function logAnalyticsEvent(name: string, parameters: Record<string, unknown> = {}): Promise<void> {
  try {
    const service = await openService();
    if (!service) return console.log(`[ANALYTICS] ${name} SKIPPED — not initialized`);
    await service.logEvent(name, parameters);
    console.log(`[ANALYTICS] ${name}`, parameters);
  } catch (error) {
    console.warn(`[ANALYTICS] ${name} FAILED:`, error);
  }
}

/** In the order in which the score is counted. */
const milestoneCodes: MilestoneCode[] = ['REG', 'ONB', 'ROUT', 'TV_SYNC', 'FAM', 'OK_CONF', 'AV', 'AN', 'RC', 'PP'];
const milestoneScore = 10;

type Engagement = Omit<UserEngagement, 'lastUpdated'> & { milestones: Milestones };

/** The engagement with some more milestones completed; null when all of them already were. */
export function completeMilestones(
  stored: Partial<UserEngagement> | undefined,
  codes: MilestoneCode[]
): Engagement | null {
  const isCompleted = (code: MilestoneCode) => stored?.milestones?.[code]?.isCompleted === true;
  if (codes.every(isCompleted)) return null;
  const milestones = Object.fromEntries(
    milestoneCodes.map((code) => [
      code,
      { score: milestoneScore, isCompleted: isCompleted(code) || codes.includes(code) }
    ])
  ) as Milestones;
  const score = milestoneCodes.filter((code) => milestones[code].isCompleted).length * milestoneScore;
  const statusLevel = score >= 61 ? 'Champion' : score >= 31 ? 'Active' : 'Beginner';
  return { score, statusLevel, milestones };
}

/** In a transaction, because two steps taken at the same moment would otherwise undo each other. */
function writeMilestones(profileId: string, codes: MilestoneCode[]) {
  return transact(async (transaction, { db, doc, serverTimestamp }) => {
    const reference = doc(db, 'profiles', profileId);
    const stored = (await transaction.get(reference)).data();
    const engagement = stored && completeMilestones(stored.userEngagement, codes);
    if (engagement)
      transaction.update(reference, { userEngagement: { ...engagement, lastUpdated: serverTimestamp() } });
    return engagement;
  });
}

/** Notes a first step on a profile, by default the signed-in person's. */
export async function completeMilestone(code: MilestoneCode, profileId = get(profile)?.id): Promise<void> {
  try {
    if (hasBackend && profileId) await writeMilestones(profileId, [code]);
  } catch (error) {
    console.warn(source, `completeMilestone(${code}) failed:`, error);
  }
}

/** When the onboarding ended on this device, in milliseconds. It belongs to the device and outlives a sign-out. */
const onboardingKey = 'analytics.onboardingCompletedAt';
let onboardingTimer: ReturnType<typeof setTimeout> | undefined;

export function startOnboardingTimer(): void {
  try {
    if (localStorage.getItem(onboardingKey) === null) localStorage.setItem(onboardingKey, String(Date.now()));
  } catch {
    return; // Blocked storage: the milestone comes with the next backfill.
  }
  resumeOnboardingTimer();
}

export function resumeOnboardingTimer(): void {
  if (onboardingTimer !== undefined) return;
  const startedAt = Number.parseInt(localStorage.getItem(onboardingKey) ?? '', 10);
  if (Number.isNaN(startedAt)) return;
  const rest = startedAt + timeUnits.THIRTY_MINUTES - Date.now();
  if (rest <= 0) void fireOnbMilestone();
  else onboardingTimer = setTimeout(() => void fireOnbMilestone(), rest);
}

export async function fireOnbMilestone(): Promise<void> {
  clearTimeout(onboardingTimer);
  onboardingTimer = undefined;
  const profileId = get(profile)?.id;
  if (!profileId) return;
  try {
    if (!hasBackend) return;
    if (await writeMilestones(profileId, ['ONB'])) {
      await logAnalyticsEvent('onboarding_complete_30m');
      console.log(source, 'ONB milestone completed: the user stayed 30 or more minutes after onboarding.');
    }
    localStorage.removeItem(onboardingKey);
  } catch (error) {
    console.warn(source, 'fireOnbMilestone failed:', error);
  }
}

const healthFields = [
  'birthday',
  'genderId',
  'bloodType',
  'emergencyContact',
  'allergies',
  'chronicConditions'
] as const;

/** What a profile itself tells about the steps already taken. */
export function findMilestones(stored: Partial<Profile>): MilestoneCode[] {
  const stayed = toMillis(stored.pulseAt) - toMillis(stored.createdAt) >= timeUnits.THIRTY_MINUTES;
  const found: Partial<Record<MilestoneCode, unknown>> = {
    REG: true,
    ONB: (stored.isSenior || stored.isCaregiver) && stored.pulseAt && stored.createdAt && stayed,
    TV_SYNC: (stored.totalDevices ?? 0) > 0,
    FAM: (stored.totalLinks ?? 0) > 0 || stored.linkedCaregiverIds?.length,
    PP: healthFields.filter((field) => stored[field]).length >= 2
  };
  return milestoneCodes.filter((code) => found[code]);
}

let isBackfillDone = false;

/** Once per page load: notes the steps that the data shows to have been taken. */
export async function backfillMilestones(uid: string): Promise<void> {
  if (isBackfillDone || !hasBackend) return;
  isBackfillDone = true;
  try {
    const firestore = await loadReads();
    if (!firestore) return;
    const { db, collection, doc, getDoc, getDocs, limit, query, where } = firestore;
    const stored = (await getDoc(doc(db, 'profiles', uid))).data() as (StoredRecord & Profile) | undefined;
    if (!stored) return;

    const own = where('seniorProfileId', '==', uid);
    const traces = {
      ROUT: query(collection(db, 'routines'), own, limit(1)),
      TV_SYNC: query(collection(db, 'devices'), where('linkedSeniorProfileIds', 'array-contains', uid), limit(1)),
      OK_CONF: query(collection(db, 'routineSchedules'), own, where('userAction', '!=', 'none'), limit(1)),
      AV: query(collection(db, 'vitalReadings'), own, limit(1)),
      AN: query(collection(db, 'caregiverNotes'), own, limit(1))
    };
    const codes = findMilestones(stored);
    for (const [name, trace] of Object.entries(traces)) {
      const code = name as MilestoneCode;
      if (codes.includes(code) || stored.userEngagement?.milestones?.[code]?.isCompleted) continue;
      try {
        if (!(await getDocs(trace)).empty) codes.push(code);
      } catch (error) {
        console.warn(source, `backfill ${code} check failed:`, error);
      }
    }
    if (!completeMilestones(stored.userEngagement, codes)) return;
    const engagement = await writeMilestones(uid, codes);
    if (engagement) console.log(source, `Backfilled milestones for ${uid}: score=${engagement.score}`);
  } catch (error) {
    console.warn(source, 'backfillMilestones failed:', error);
  }
}

import { get } from 'svelte/store';
import { PUBLIC_IP_LOOKUP_URL } from '$app/env/public';
import { addressOf } from '#lib/multi/utils/build.ts';
import { activeSeniorProfile, profile } from '../records/declarations.ts';
import type { DevicePriority, DeviceRecord, LinkedSeniorEntry } from '../records/types.ts';
import { inTime } from '../services/inTime.ts';
import { forgetAtSignOut } from '../records/session.ts';

/* What a device's record holds for each of its seniors, however the two were linked. */

/** Where the entry of a senior lies in a device's record; several seniors share the record. */
export const entryPath = (seniorProfileId: string, field?: keyof LinkedSeniorEntry) =>
  ['linkedSeniors' satisfies keyof DeviceRecord, seniorProfileId, ...(field ? [field] : [])].join('.');

const secondsForAddress = 3;

let publicAddress: Promise<string> | undefined;
forgetAtSignOut(() => (publicAddress = undefined));

/** The address that the internet sees, shown to the senior as where a link was made; empty when it can't be found out. */
export function findPublicAddress(): Promise<string> {
  publicAddress ??= inTime(async (signal) => {
    const response = await fetch(`${addressOf(PUBLIC_IP_LOOKUP_URL)}?format=json`, { signal });
    return String((await response.json()).ip ?? '');
  }, secondsForAddress).catch(() => {
    publicAddress = undefined; // The next link asks again.
    return '';
  });
  return publicAddress;
}

export function getDefaultAudioDelay(seniorProfileId: string, priority: DevicePriority): string {
  const senior = [get(activeSeniorProfile), get(profile)].find((person) => person?.id === seniorProfileId);
  return senior?.reminderPreferences?.audioStartDelay?.[priority] ?? (priority === 'master' ? '30s' : '0s');
}

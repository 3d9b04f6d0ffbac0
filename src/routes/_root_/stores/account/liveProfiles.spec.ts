import { get } from 'svelte/store';
import { expect, test, vi } from 'vitest';
import { profile } from '../records/declarations.ts';
import type { Profile } from '../records/types.ts';
import { syncUserProfile } from './liveProfiles.ts';

const heard = vi.hoisted(() => ({ report: (_record: Profile | null) => {}, ended: 0 }));
vi.mock('../services/listen.ts', async (original) => ({
  ...(await original<object>()),
  listenToRecord: (_source: unknown, onRecord: typeof heard.report) => ((heard.report = onRecord), () => {})
}));
vi.mock('../services/identityService.ts', async (original) => ({
  ...(await original<object>()),
  endSession: async () => void heard.ended++
}));

const anna = { id: 'anna' } as Profile;

test.each([
  ['has no profile yet', [null], 0],
  ['gets a profile by signing in', [null, anna], 0],
  ['had a profile that is deleted', [anna, null], 1]
])('the sign-in of a person who %s ends as often as it should', (_name, records, ended) => {
  heard.ended = 0;
  profile.set(anna); // Another tab has heard of it.
  syncUserProfile('anna');
  for (const record of records) heard.report(record);
  expect([heard.ended, get(profile)]).toEqual([ended, anna]);
});

import { get } from 'svelte/store';
import { expect, test, vi } from 'vitest';
import { activeSeniorProfile, activeSeniorProfileId, profile, subjectProfile } from '../records/declarations.ts';
import type { Profile } from '../records/types.ts';
import { updateSubjectProfile } from './subject.ts';

const written = vi.hoisted(() => [] as string[]);
vi.mock('./profile.ts', () => ({
  updateUserProfile: async () => written.push('own'),
  updateActiveSeniorProfile: async () => written.push('managed')
}));

test.each([
  [null, null, undefined, 'anna', ['own']],
  [null, 'mum', undefined, 'anna', ['own']],
  ['mum', 'mum', 'mum', 'mum', ['managed']],
  ['mum', null, undefined, undefined, []],
  ['mum', 'dad', undefined, undefined, []],
  ['mum', 'mum', 'dad', 'mum', []],
  [null, null, 'mum', 'anna', []]
])(
  'managing %s with the record of %s, a form of %s: shows %s, writes %j',
  async (id, held, loadedId, shown, writes) => {
    written.length = 0;
    profile.set({ id: 'anna' } as Profile);
    activeSeniorProfileId.set(id);
    activeSeniorProfile.set(held ? ({ id: held } as Profile) : null);
    const [{ status }] = await Promise.allSettled([updateSubjectProfile({ metricSystemId: 1 }, { loadedId })]);
    expect([get(subjectProfile)?.id, written, status]).toEqual([
      shown,
      writes,
      writes.length ? 'fulfilled' : 'rejected'
    ]);
  }
);

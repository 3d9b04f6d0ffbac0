import { get, type Writable } from 'svelte/store';
import { expect, test, vi } from 'vitest';
import * as activityEvents from '../activity/activityEvents.ts';
import * as caregiverNotes from '../activity/caregiverNotes.ts';
import * as declarations from '../records/declarations.ts';
import type { User } from '../records/types.ts';
import { kindCaches } from '../vitals/vitalReadings.ts';
import { deactivateAccount, resetAllUserState } from './signInAndOut.ts';

vi.mock('../services/identityService.ts', async (original) => ({
  ...(await original<object>()),
  getIdentity: async () => ({})
}));

const isList = (value: unknown): value is Writable<unknown[]> =>
  typeof value === 'object' && !!value && 'set' in value && Array.isArray(get(value as Writable<unknown>));

test('a sign-out leaves no record of a longer visit, in no list and in no storage', async () => {
  const lists = Object.values<unknown>({ ...declarations, ...activityEvents, ...caregiverNotes, ...kindCaches }).filter(
    isList
  );
  for (const list of lists) list.set([{ id: 'one', title: 'Penicillin' }]);
  const stored = () => Object.keys(localStorage).filter((key) => localStorage.getItem(key)!.includes('Penicillin'));
  expect(stored()).toEqual(
    expect.arrayContaining(['stores.routines', 'tovira.caregiverNotes:v1', 'tovira.vitals.bp.overview:v1'])
  );

  await resetAllUserState();
  expect(stored()).toEqual([]);
  expect(lists.flatMap((list) => get(list))).toEqual([]);
});

test('an account with a password is not closed without it', async () => {
  vi.spyOn(console, 'error').mockReturnValue();
  declarations.user.set({ uid: 'anna', email: 'anna@example.com', providerData: [{ providerId: 'password' }] } as User);
  await expect(deactivateAccount({})).rejects.toThrow('PASSWORD_REQUIRED');
});

import { get, readable } from 'svelte/store';
import { expect, test, vi } from 'vitest';
import { profile, profileLinks, standingMessages } from '../records/declarations.ts';
import type { Profile, ProfileLink } from '../records/types.ts';
import { followCircle } from './circleNews.ts';

vi.mock('./liveLinks.ts', () => ({ areLinksKnown: readable(true) }));

test('nobody has gone when another tab signs out, whose emptied stores arrive one by one', () => {
  profile.set({ id: 'mum' } as Profile);
  profileLinks.set([{ id: 'anna', seniorProfileId: 'mum', resolvedNickname: 'Anna' } as ProfileLink]);
  const stop = followCircle();
  profile.reset();
  profileLinks.reset();
  expect(get(standingMessages)).toEqual([]);
  stop();
});

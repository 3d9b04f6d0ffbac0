/*
 * Walks a saved place through a list of page changes and checks whether it survives them. Each
 * target passes through normalizePath, then goes to checkNavigation with the page before it.
 */
import { expect, test } from 'vitest';
import { checkNavigation, normalizePath, type SavedNavigationState } from './roundTrip.ts';

test.each([
  ['there and back', '/sub', ['/sub/', '/list/'], true],
  ['on to a third page', '/sub', ['/sub/', '/third/', '/sub/', '/list/'], false],
  ['somewhere else than the link said', '/sub', ['/third/', '/list/'], false],
  ['led by code', null, ['/third/', '/list/'], true],
  ['led by code, and further', null, ['/sub/', '/third/', '/list/'], false],
  ['written in another way', '/café', ['/caf%C3%A9/', '/café', '/list'], true]
])('the place is kept only for a round trip: %s', (_name, destinationPath, way, isKept) => {
  let saved: SavedNavigationState | undefined = {
    originPath: '/list',
    destinationPath,
    state: { focusId: 'third', scrollPositions: {} }
  };
  let from = '/list';
  for (const to of way.map((path) => normalizePath(path))) {
    // Once cleared, the state stays undefined and later steps skip the check, so returning to
    // "/list" cannot revive it.
    saved &&= checkNavigation(saved, from, to, () => {});
    from = to;
  }
  expect(!!saved).toBe(isKept);
});

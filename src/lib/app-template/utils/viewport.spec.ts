/*
 * Checks for typical screen sizes whether the layout is scaled, and how much.
 */
import { expect, test } from 'vitest';
import { defaultViewport, viewportFor } from './viewport.ts';

// The smaller ratio decides: 1024 × 768 gives 1024 / 1920 = 0.533, not 768 / 1080 = 0.711.
test.each([
  ['a small TV', 1280, 720, '1920 at 0.667'],
  ['a tablet held wide', 1024, 768, '1920 at 0.533'],
  ['the narrowest screen that is scaled', 768, 432, '1920 at 0.400'],
  ['a phone held wide', 767, 400, 'its own'],
  ['a full TV', 1920, 1080, 'its own'],
  ['a phone', 360, 800, 'its own'],
  ['a very narrow phone', 320, 640, '325 at 0.985']
])('%s (%i × %i) gets a width of %s', (_name, width, height, expected) => {
  // The default has no number as its width, so nothing matches and both values stay undefined.
  const [, layout, scale] = /^width=(\d+), initial-scale=([\d.]+)/.exec(viewportFor(width, height)) ?? [];
  if (expected === 'its own') expect(viewportFor(width, height)).toBe(defaultViewport);
  else expect(`${layout} at ${scale}`).toBe(expected);
});

/*
 * Checks the shade scale from both ends: the lightness curve against its inverse, and whole
 * palettes made from a green seed, a grey one and a text that is no colour. The last test covers
 * the choice of text colour.
 */
import { expect, test } from 'vitest';
import { defaultPalette, levelForLightness, lightnessForLevel, paletteFor, textColorOn } from './palette.ts';

const channels = (color: string) => color.match(/\w\w/g)!.map((pair) => parseInt(pair, 16));

test.each([
  [0, 1],
  [500, 0.64],
  [1000, 0.2]
])('level %i has the lightness %f', (level, lightness) => {
  expect(lightnessForLevel(level)).toBeCloseTo(lightness);
  expect(levelForLightness(lightness)).toBeCloseTo(level, 1);
});

test('the seed of the default palette gives it again', () => {
  const palette = paletteFor('#3ab682');
  for (const level of [50, 200, 500, 700, 950] as const) {
    const wanted = channels(defaultPalette[level]);
    channels(palette[level]).forEach((value, index) => expect(Math.abs(value - wanted[index]!)).toBeLessThan(7));
  }
  // The default palette pairs text with the colour of shade 50 and background with that of 600, so
  // this also shows that the seed's own shades were used.
  expect(palette).toMatchObject({ textColor: palette[100], backgroundColor: palette[500] });
});

test('grey stays grey, and what is no colour gives the default', () => {
  for (const shade of Object.values(paletteFor('#777'))) expect(new Set(channels(shade)).size).toBe(1);
  expect(paletteFor('greenish')).toEqual(defaultPalette);
});

test('text is white only where black would be hard to read', () => {
  expect(['#55b36c', '#5030a0'].map(textColorOn)).toEqual(['#000000', '#ffffff']);
});

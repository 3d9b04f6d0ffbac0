/*
 * Builds a palette from a seed colour. The seed's hue decides at which lightness colours are
 * strongest; that point anchors an S-curve, which gives each level its lightness. Each shade then
 * takes the seed's chroma and a slightly turned hue, is reduced to what a screen shows and becomes
 * hex. paletteFor renames the results and falls back on the default colours. The peak found for a
 * hue is kept in a map shared by later calls.
 */
import { clamp } from '#lib/multi/utils/numbers.ts';
import { luminanceOf, parseColor, reduceIntoGamut, toHex, toRadians } from './oklch.ts';

/* Eleven shades from the one colour that the user chose. */

export const defaultPalette = {
  50: '#e6ffef',
  100: '#c9ffde',
  200: '#8cfabe',
  300: '#75e6ac',
  400: '#5acf97',
  500: '#3ab682',
  600: '#009b6b',
  700: '#007c57',
  800: '#005c41',
  900: '#003b2a',
  950: '#002b1e',
  textColor: '#e6ffef',
  backgroundColor: '#009b6b'
};
export type Palette = typeof defaultPalette;

const levels = [50, 100, 200, 300, 400, 500, 600, 700, 800, 900, 950] as const;
const darkest = 0.2;
const steepness = 0.18;
const curveOrder = 2;
const divisionGuard = 1e-12;

/** An S-curve from 1 at level 0, through the anchor, to 0.2 at level 1000. */
export function lightnessForLevel(level: number, anchorLevel = 500, anchorLightness = 0.64): number {
  const share = (anchorLightness - darkest) / (1 - darkest);
  // Solves the curve for the offset at which it passes through the anchor: 0.64 is a share of 0.44
  // / 0.8 = 0.55, and curve(anchorLevel) gives 0.55 again. The clamp keeps the logarithm finite at
  // shares of 0 and 1.
  const offset = Math.log((1 - clamp(share, 1e-9, 1 - 1e-9)) ** -curveOrder - 1) / steepness;
  const curve = (at: number) =>
    1 - (1 + Math.exp(-steepness * ((at - anchorLevel) / 100 - offset))) ** (-1 / curveOrder);
  // The raw curve reaches neither 1 nor 0 at its ends. Each side of the anchor is therefore
  // stretched by itself, which leaves the anchor where it is.
  const [value, top, bottom] = [curve(level), curve(0), curve(1000)];
  const stretched =
    value <= share
      ? ((value - bottom) / Math.max(divisionGuard, share - bottom)) * share
      : share + ((value - share) / Math.max(divisionGuard, top - share)) * (1 - share);
  return darkest + (1 - darkest) * stretched;
}

export function levelForLightness(lightness: number): number {
  const target = clamp(lightness, darkest, 1);
  let [low, high] = [0, 1000];
  let best = { level: 0, distance: Infinity };
  // Bisection works because lightness falls as the level rises: a level that is too light becomes
  // the lower bound. For 0.64 the first middle, 500, already fits.
  for (let step = 0; step < 50 && best.distance >= 1e-6; step++) {
    const level = (low + high) / 2;
    const difference = lightnessForLevel(level) - target;
    if (Math.abs(difference) < best.distance) best = { level, distance: Math.abs(difference) };
    if (difference > 0) low = level;
    else high = level;
  }
  return best.level;
}

type Peak = { maxChroma: number; maxChromaLightness: number };
const peaks = new Map<number, Peak>();

/** Where a hue is at its most colourful: yellow when it is light, blue when it is dark. */
function maxChromaForHue(hue: number): Peak {
  const known = peaks.get(hue);
  if (known) return known;
  let peak = { maxChroma: 0, maxChromaLightness: 0.64 };
  function search(from: number, to: number, step: number): void {
    for (let lightness = from; lightness <= to + 1e-9; lightness += step) {
      // A chroma of 1 is more than a screen can show, so what comes back is the most it can show
      // at this lightness.
      const { chroma } = reduceIntoGamut({ lightness, chroma: 1, hue });
      if (chroma > peak.maxChroma) peak = { maxChroma: chroma, maxChromaLightness: lightness };
    }
  }
  search(darkest, 1, 0.1);
  // The coarse pass tries steps of 0.1, and this one looks around its best result in steps of
  // 0.01.
  search(Math.max(darkest, peak.maxChromaLightness - 0.1), Math.min(1, peak.maxChromaLightness + 0.1), 0.01);
  peak.maxChroma ||= 0.2;
  peaks.set(hue, peak);
  return peak;
}

/** "--primary-50" to "--primary-950"; none for a seed that is no colour. */
export function generatePalette(seedColor: string): Record<string, string> {
  const seed = parseColor(seedColor);
  if (!seed) return {};
  const { maxChromaLightness } = maxChromaForHue(seed.hue);
  // The peak's level on the standard curve. The anchor then moves a fifth of the way towards 500,
  // so a peak at 300 is anchored at 340.
  const peakLevel = levelForLightness(maxChromaLightness);
  const scale = levels.map((level) =>
    lightnessForLevel(level, peakLevel + (500 - peakLevel) * 0.2, maxChromaLightness)
  );
  const span = Math.max(...scale) - Math.min(...scale);
  // Light and dark shades lean towards neighbouring hues, as painted ones do.
  const amplitude = (0.3 + 0.25 * (1 + Math.cos(toRadians(seed.hue - 60)))) * Math.cos(toRadians(seed.hue - 30));
  const shades = scale.map((lightness) => {
    // A shade as light as the seed keeps its hue. For a seed of hue 30 the amplitude is about
    // 0.77, so a shade lighter by half the span turns by about 11.5 degrees.
    const shift = amplitude * clamp((lightness - seed.lightness) / span, -1, 1) * 30;
    return toHex(reduceIntoGamut({ ...seed, lightness: clamp(lightness, 0, 1), hue: (seed.hue + shift + 360) % 360 }));
  });
  return Object.fromEntries(levels.map((level, index) => [`--primary-${level}`, shades[index]!]));
}

export function paletteFor(seedColor: string): Palette {
  // Empty for a seed that is no colour, so every look-up below falls back on the default.
  const shades = generatePalette(seedColor);
  return {
    ...defaultPalette,
    ...Object.fromEntries(levels.map((level) => [level, shades[`--primary-${level}`] ?? defaultPalette[level]])),
    textColor: shades['--primary-100'] ?? defaultPalette.textColor,
    backgroundColor: shades['--primary-500'] ?? defaultPalette.backgroundColor
  };
}

/** Black, wherever that has a contrast of 4.5:1. */
export const textColorOn = (color: string) => ((luminanceOf(color) + 0.05) / 0.05 >= 4.5 ? '#000000' : '#ffffff');

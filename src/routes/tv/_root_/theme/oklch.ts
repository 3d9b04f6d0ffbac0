/*
 * Turns colour texts into lightness, chroma and hue, and back into hex. Reading goes from bytes to
 * linear light, then through cube roots to lightness and two colour axes, whose length and angle
 * are chroma and hue; writing runs the same steps backwards. A colour may lie outside what a
 * screen can show, so callers reduce it before they write it. The functions share no state.
 */
import { clamp } from '#lib/multi/utils/numbers.ts';

/* Colours as lightness, chroma and hue, in which equal steps look equal. */

export interface Oklch {
  lightness: number;
  chroma: number;
  /** In degrees. */
  hue: number;
}

/** Each from 0 to 1. */
type Channels = [number, number, number];

export const toRadians = (degrees: number) => (degrees * Math.PI) / 180;

const toLinear = (value: number) => (value <= 0.04045 ? value / 12.92 : ((value + 0.055) / 1.055) ** 2.4);
/**
 * A negative value takes the straight branch and stays negative, where the fractional power would
 * give NaN. isDisplayable relies on that sign.
 */
const fromLinear = (value: number) => (value <= 0.0031308 ? value * 12.92 : 1.055 * value ** (1 / 2.4) - 0.055);

/** The light in "#4a6", "#45a560" or "rgb(69, 165, 96)"; nothing for another text. */
function parseLinear(color: string): Channels | undefined {
  // Three digits are doubled: "#4a6" becomes "44aa66", so 68, 170 and 102. Hex with an alpha part
  // matches neither length and gives undefined, while the alpha of an rgba() text is ignored.
  const hex = /^#([\da-f]{3}|[\da-f]{6})$/i.exec(color)?.[1];
  const bytes = hex
    ? (hex.length === 3 ? hex.replace(/./g, '$&$&') : hex).match(/../g)!.map((pair) => parseInt(pair, 16))
    : /^rgba?\((\d+)[ ,]+(\d+)[ ,]+(\d+)/i.exec(color)?.slice(1).map(Number);
  return bytes?.map((byte) => toLinear(byte / 255)) as Channels | undefined;
}

export function luminanceOf(color: string): number {
  // A text that is no colour counts as black, with luminance 0.
  const [red, green, blue] = parseLinear(color) ?? [0, 0, 0];
  return 0.2126 * red + 0.7152 * green + 0.0722 * blue;
}

export function parseColor(color: string): Oklch | undefined {
  const linear = parseLinear(color);
  if (!linear) return;
  const [red, green, blue] = linear;
  const long = Math.cbrt(0.4122214708 * red + 0.5363325363 * green + 0.0514459929 * blue);
  const medium = Math.cbrt(0.2119034982 * red + 0.6806995451 * green + 0.1073969566 * blue);
  const short = Math.cbrt(0.0883024619 * red + 0.2817188376 * green + 0.6299787005 * blue);
  const lightness = 0.2104542553 * long + 0.793617785 * medium - 0.0040720468 * short;
  // Equal channels are caught here because rounding in the sums below would leave a trace of
  // chroma, and with it a meaningless hue.
  if (red === green && green === blue) return { lightness, chroma: 0, hue: 0 };
  const a = 1.9779984951 * long - 2.428592205 * medium + 0.4505937099 * short;
  const b = 0.0259040371 * long + 0.7827717662 * medium - 0.808675766 * short;
  // atan2 gives -180 to 180 degrees; the shift and remainder bring that to 0 up to 360, so -90
  // becomes 270.
  return { lightness, chroma: Math.hypot(a, b), hue: ((Math.atan2(b, a) * 180) / Math.PI + 360) % 360 };
}

function toChannels({ lightness, chroma, hue }: Oklch): number[] {
  const [a, b] = [chroma * Math.cos(toRadians(hue)), chroma * Math.sin(toRadians(hue))];
  const long = (lightness + 0.3963377774 * a + 0.2158037573 * b) ** 3;
  const medium = (lightness - 0.1055613458 * a - 0.0638541728 * b) ** 3;
  const short = (lightness - 0.0894841775 * a - 1.291485548 * b) ** 3;
  return [
    4.0767416621 * long - 3.3077115913 * medium + 0.2309699292 * short,
    -1.2684380046 * long + 2.6097574011 * medium - 0.3413193965 * short,
    -0.0041960863 * long - 0.7034186147 * medium + 1.707614701 * short
  ].map(fromLinear);
}

const isDisplayable = (color: Oklch) => toChannels(color).every((value) => value >= 0 && value <= 1);

/** The same lightness and hue, with as much of the chroma as a screen can show. */
export function reduceIntoGamut(color: Oklch): Oklch {
  if (isDisplayable(color)) return color;
  let [inside, outside] = [0, color.chroma];
  // Halves the range until it is narrower than about 0.00005; from a chroma of 1 that takes 15
  // rounds.
  while (outside - inside >= 0.4 / 2 ** 13) {
    const chroma = (inside + outside) / 2;
    if (isDisplayable({ ...color, chroma })) inside = chroma;
    else outside = chroma;
  }
  // The lower bound is the last chroma that passed the test, or 0 if none did.
  return { ...color, chroma: inside };
}

export function toHex(color: Oklch): string {
  // Clamping comes before the conversion, since a channel below 0 or above 1 would not fit two hex
  // digits.
  const bytes = toChannels(color).map((value) => Math.round(clamp(value, 0, 1) * 255));
  return `#${bytes.map((byte) => byte.toString(16).padStart(2, '0')).join('')}`;
}

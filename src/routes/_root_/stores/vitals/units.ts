/** The choices of the profile field `metricSystemId`. */
export const metricSystems = [
  { label: 'Metric (Global)', value: 0 },
  { label: 'Imperial (US)', value: 1 }
];

const poundsPerKilogram = 2.20462;

/** Rounds halves upwards; 36.65 is stored as a little less than it says and would otherwise round down. */
export function round(value: number, decimals: number): number {
  const factor = 10 ** decimals;
  return Math.round(Number((value * factor).toFixed(6))) / factor;
}

/** Converts between "kg" and "lbs" and gives whole numbers, as a scale shows them. */
export function convertWeight(value: number, from: string, to: string): number {
  if (from === to) return round(value, 0);
  return round(from === 'kg' ? value * poundsPerKilogram : value / poundsPerKilogram, 0);
}

/** Converts between "celsius" and "fahrenheit" to a tenth of a degree. */
export function convertTemperature(value: number, from: string, to: string): number {
  if (from === to) return round(value, 1);
  return round(from === 'celsius' ? (value * 9) / 5 + 32 : ((value - 32) * 5) / 9, 1);
}

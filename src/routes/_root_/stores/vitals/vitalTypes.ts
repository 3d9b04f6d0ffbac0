import type { VitalType } from '../records/types.ts';

/** In the order in which the kinds are shown. Apart from their table, as the router needs it on every page. */
export const vitalTypes: VitalType[] = [
  'blood-pressure-pulse',
  'blood-sugar-glucose',
  'heart-rate-pulse',
  'weight',
  'body-temperature',
  'oxygen-saturation',
  'other'
];

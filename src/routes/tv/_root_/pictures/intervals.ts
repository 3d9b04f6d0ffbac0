/*
 * Turns a refresh interval into milliseconds or into the key of its label, both from one table.
 * The milliseconds are what a picture's age is measured against.
 */
import { timeUnits } from '#lib/multi/utils/constants.ts';
import type { RefreshInterval } from '../stores/dynamicWallpaper.ts';
import { backgroundKey } from './pictureValues.ts';

/**
 * Infinity stays infinite in milliseconds, so no age ever reaches it.
 */
const intervals: Record<RefreshInterval, [minutes: number, label: string]> = {
  'every-minute': [1, 'label_every_minute'],
  'every-5-minutes': [5, 'label_every_5_minutes'],
  'every-10-minutes': [10, 'label_every_10_minutes'],
  'every-20-minutes': [20, 'label_every_20_minutes'],
  'every-30-minutes': [30, 'label_every_30_minutes'],
  'every-45-minutes': [45, 'label_every_45_minutes'],
  'every-hour': [60, 'label_every_hour'],
  'every-6-hours': [360, 'label_every_six_hours'],
  'every-12-hours': [720, 'label_every_twelve_hours'],
  daily: [1440, 'label_daily'],
  'on-boot-only': [Infinity, 'label_on_boot_only']
};

/**
 * Has no fallback, unlike the function below: an interval that the table lacks throws here.
 */
export const intervalLabel = (interval: RefreshInterval) => backgroundKey(intervals[interval][1]);

/** A number is a count of minutes; what is unknown counts as an hour. */
export const getIntervalMs = (interval: RefreshInterval | number): number =>
  (typeof interval === 'number' ? interval : (intervals[interval]?.[0] ?? 60)) * timeUnits.MINUTE;

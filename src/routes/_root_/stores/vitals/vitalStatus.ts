/*
 * Judges measured vital signs against fixed limits and gives the colour and icon that go with each
 * verdict. The functions take plain numbers and answer with a status name, which is also the key
 * into both tables. Blood pressure joins two verdicts into one. Apart from that, an hour of the
 * day is turned into a meal context for blood sugar.
 */
import type { Hue } from '#ui/theme/look.ts';

/* What a measured value means. */

export type VitalStatus = 'Regular' | 'Normal' | 'Elevated' | 'Slightly Low' | 'High' | 'Low';

export const vitalStatusColors: Record<VitalStatus, Hue> = {
  Regular: 'green',
  Normal: 'green',
  Elevated: 'yellow',
  'Slightly Low': 'yellow',
  High: 'red',
  Low: 'blue'
};

/** Colour alone tells nothing to many old eyes. */
export const vitalStatusIcons: Record<VitalStatus, string> = {
  Regular: 'icon-check-circle-fill',
  Normal: 'icon-check-circle-fill',
  Elevated: 'icon-arrow-circle-up-fill',
  'Slightly Low': 'icon-arrow-circle-down-fill',
  High: 'icon-warning-circle-fill',
  Low: 'icon-arrow-circle-down-fill'
};

export function systolicStatus(value: number): VitalStatus {
  if (value >= 140) return 'High';
  if (value > 120) return 'Elevated';
  return value < 90 ? 'Low' : 'Regular';
}

export function diastolicStatus(value: number): VitalStatus {
  if (value >= 90) return 'High';
  if (value > 80) return 'Elevated';
  return value < 60 ? 'Low' : 'Regular';
}

/** Both pressures together. One that is missing has no say. */
export function bloodPressureStatus(systolic?: number | null, diastolic?: number | null): VitalStatus | undefined {
  // A missing or zero pressure stays falsy in the list and matches no status. The order of the
  // search decides which verdict wins: 121/55 gives Elevated and Low, and Elevated is found first.
  // With neither pressure the result is undefined.
  const both = [systolic && systolicStatus(systolic), diastolic && diastolicStatus(diastolic)];
  return (['High', 'Elevated', 'Low', 'Regular'] as const).find((status) => both.includes(status));
}

export function pulseStatus(rate: number): VitalStatus {
  if (rate < 60) return 'Low';
  return rate > 100 ? 'High' : 'Regular';
}

export function glucoseStatus(value: number, mealContext?: string): VitalStatus {
  // 126 is High by default but Normal after a meal.
  const [elevated, high] = mealContext === 'post-meal' ? [140, 200] : [100, 126];
  if (value < 70) return 'Low';
  if (value >= high) return 'High';
  return value >= elevated ? 'Elevated' : 'Normal';
}

export function temperatureStatus(value: number, unit: 'celsius' | 'fahrenheit'): VitalStatus {
  // The value must already be in the given unit, as nothing is converted here.
  const [normal, elevated, high] = unit === 'celsius' ? [36.1, 37.2, 38] : [97, 99, 100.4];
  if (value < normal) return 'Low';
  if (value >= high) return 'High';
  return value >= elevated ? 'Elevated' : 'Normal';
}

export function spo2Status(saturation: number): VitalStatus {
  if (saturation < 90) return 'Low';
  return saturation < 95 ? 'Slightly Low' : 'Normal';
}

export const mealContextLabels: Partial<Record<string, string>> = {
  fasting: 'Fasting',
  'pre-meal': 'Pre-Meal',
  'post-meal': 'Post-Meal',
  bedtime: 'Bedtime',
  other: 'Other'
};

/**
 * Hours are exclusive ends and the first match wins, so they must stay in rising order.
 */
const mealContextEnds = [
  [4, 'bedtime'],
  [8, 'fasting'],
  [11, 'post-meal'],
  [13, 'pre-meal'],
  [17, 'post-meal'],
  [19, 'pre-meal'],
  [21, 'post-meal']
] as const;

/**
 * Hour 10 passes 4 and 8 and stops at 11, post-meal; from 21 on nothing matches.
 */
export const mealContextForHour = (hour: number) => mealContextEnds.find(([end]) => hour < end)?.[1] ?? 'bedtime';

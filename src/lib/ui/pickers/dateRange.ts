import { timeUnits } from '#lib/multi/utils/constants.ts';
import { dateText } from '#lib/multi/utils/days.ts';
import { counted } from '#lib/multi/utils/numbers.ts';
import { monthName } from './dateWheel.ts';

/** Local days such as "2026-07-04"; both belong to the range. */
export interface DateRange {
  start: string;
  end: string;
}

export const rangePresets = {
  today: { label: 'Today', longLabel: 'Today', days: 0, months: 0 },
  '7d': { label: '7d', longLabel: 'Last 7 days', days: 7, months: 0 },
  '30d': { label: '30d', longLabel: 'Last 30 days', days: 30, months: 0 },
  '3m': { label: '3m', longLabel: 'Last 3 months', days: 0, months: 3 },
  '6m': { label: '6m', longLabel: 'Last 6 months', days: 0, months: 6 }
};
export type RangePreset = keyof typeof rangePresets;

/** Counts by the calendar, as not every day has 24 hours. Where tomorrow belongs to the range, it is one of its days. */
export function presetRange(preset: RangePreset, endsTomorrow = false, now = new Date()): DateRange {
  const { days, months } = rangePresets[preset];
  const ahead = endsTomorrow ? 1 : 0;
  const dayAt = (monthsOn: number, daysOn: number) =>
    dateText(new Date(now.getFullYear(), now.getMonth() + monthsOn, now.getDate() + daysOn));
  return { start: dayAt(-months, days ? ahead + 1 - days : 0), end: dayAt(0, ahead) };
}

export const inOrder = ({ start, end }: DateRange): DateRange =>
  start <= end ? { start, end } : { start: end, end: start };

/** From the first day's midnight to the last day's last millisecond. */
export const rangeMoments = ({ start, end }: DateRange) => ({
  from: new Date(`${start}T00:00`),
  to: new Date(`${end}T23:59:59.999`)
});

/** "3 Mar 2025 → 9 Mar 2025 · 7 days" */
export function describeRange(range: DateRange): string {
  const { from, to } = rangeMoments(range);
  const days = Math.round((to.getTime() - from.getTime()) / timeUnits.DAY);
  const spell = (date: Date) => `${date.getDate()} ${monthName(date.getMonth() + 1).slice(0, 3)} ${date.getFullYear()}`;
  return `${spell(from)} → ${spell(to)} · ${counted(days, 'day')}`;
}

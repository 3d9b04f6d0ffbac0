import { addDays, dateText } from '#lib/multi/utils/days.ts';
import { plural } from '#lib/multi/utils/numbers.ts';
import type { RoutineSchedule } from '#stores/records/types.ts';
import { countByDay } from '#stores/routines/adherence.ts';
import type { DateRange } from '#ui/pickers/dateRange.ts';

export const reportPeriods = [
  { label: 'This Week', value: 7 },
  { label: 'Last 30 Days', value: 30 },
  { label: 'Last 3 Months', value: 90 }
];

/** Today and so many whole days before it. */
export const rangeFromPeriod = (days: number, today: Date): DateRange => ({
  start: dateText(addDays(today, -days)),
  end: dateText(today)
});

const verdicts = [
  { least: 90, word: 'Excellent', emoji: '🏆', iconClass: 'icon-trophy-fill', isGood: true },
  { least: 70, word: 'Good', emoji: '👍', iconClass: 'icon-thumbs-up-fill', isGood: true },
  { least: 0, word: 'Needs Attention', emoji: '⚠️', iconClass: 'icon-warning-fill', isGood: false }
];

export const verdictOf = (score: number) => verdicts.find(({ least }) => score >= least)!;

export interface TrackerDay {
  date: Date;
  state: 'taken' | 'today-taken' | 'missed' | 'no-data';
}

/** So many days up to today, the oldest first. One dose that was taken makes a day a taken one. */
export function buildPillTrackerDays(schedules: RoutineSchedule[], days: number, today: Date): TrackerDay[] {
  return countByDay(schedules, days, today).map(({ date, taken, missed }, index) => {
    if (taken) return { date, state: index === days - 1 ? 'today-taken' : 'taken' };
    return { date, state: missed ? 'missed' : 'no-data' };
  });
}

/** The taken days since the last missed one. */
export function countTakenStreak(days: TrackerDay[]): number {
  const since = days.slice(days.findLastIndex(({ state }) => state === 'missed') + 1);
  return since.filter(({ state }) => state !== 'no-data').length;
}

export const daysUnit = (count: number): string => plural(count, 'day');

/** Missed doses are called days only where that is true: three doses a day would make 60 missed days of a month. */
export function missedUnit(missed: number, days: TrackerDay[]): string {
  return plural(missed, missed === days.filter(({ state }) => state === 'missed').length ? 'day' : 'dose');
}

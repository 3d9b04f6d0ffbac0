import { get } from 'svelte/store';
import { addDays, daysBetween } from '#lib/multi/utils/days.ts';
import { clockOf } from '#stores/records/clocks.ts';
import { dayCache } from '#stores/records/declarations.ts';
import type { RoutineSchedule } from '#stores/records/types.ts';
import { subscribeSchedulesOfDays } from '#stores/routines/routineSchedules.ts';
import { dayKey, forgetDay, rememberDay } from './day.svelte.ts';

const lookAheadDays = 14;

const daysAfter = (date: Date) => Array.from({ length: lookAheadDays }, (_, index) => addDays(date, index + 1));

/** Only up to the first day that isn't known: a later dose must not pass for the next one. */
function seedLookAheadFromCache(seniorId: string, date: Date): RoutineSchedule[] {
  const known = daysAfter(date).map((day) => get(dayCache)[dayKey(seniorId, day)]?.schedules ?? []);
  const gap = known.findIndex((schedules) => !schedules.length);
  return known.slice(0, gap < 0 ? undefined : gap).flat();
}

function rememberDays(seniorId: string, date: Date, schedules: RoutineSchedule[]): void {
  const clock = clockOf(seniorId);
  for (const day of daysAfter(date)) {
    const key = dayKey(seniorId, day);
    const known = get(dayCache)[key];
    const ofDay = schedules.filter(({ scheduledTime }) => !daysBetween(day, clock.dayOf(scheduledTime)));
    if (ofDay.length || known?.vitals.length) rememberDay(key, ofDay, known?.vitals ?? []);
    else if (known) forgetDay(key);
  }
}

/**
 * The occurrences of the two weeks after the day on screen. They are live: the backend makes a routine's next one only
 * when the one before it is due or answered.
 */
export function createLookAhead() {
  let schedules = $state.raw<RoutineSchedule[]>([]);
  let status = $state<'loading' | 'loaded' | 'failed'>('loading');
  let stop = () => {};

  function load(seniorId: string, date: Date): void {
    stop();
    schedules = seedLookAheadFromCache(seniorId, date);
    status = 'loading';
    stop = subscribeSchedulesOfDays(seniorId, addDays(date, 1), addDays(date, lookAheadDays), (list) => {
      status = list ? 'loaded' : 'failed';
      if (!list) return;
      schedules = list;
      rememberDays(seniorId, date, list);
    });
  }

  return {
    load,
    stop: () => stop(),
    get schedules() {
      return schedules;
    },
    get isLoading() {
      return status === 'loading';
    },
    get hasFailed() {
      return status === 'failed';
    }
  };
}

import { get } from 'svelte/store';
import { dateText, daysBetween, midnightDaysAgo } from '#lib/multi/utils/days.ts';
import { delay } from '#lib/multi/utils/time.ts';
import { clockOf } from '#stores/records/clocks.ts';
import { dayCache } from '#stores/records/declarations.ts';
import { subscribeDaySchedules } from '#stores/routines/routineSchedules.ts';
import type { RoutineSchedule, VitalReading } from '#stores/records/types.ts';
import { subscribeDayVitals } from '#stores/vitals/vitalReadings.ts';

/** A placeholder that went away sooner would only flicker. */
const shortestWait = 250;
const cachePause = 1000;
const cachedDays = 14;

/** By another clock it is another day. */
export function dayKey(seniorId: string, date: Date): string {
  const { name } = clockOf(seniorId);
  return `${seniorId}_${dateText(date)}${name && `_${name}`}`;
}

/** Keeps a day for the next visit. The day that was added first goes first, however often it was seen since. */
export function rememberDay(key: string, schedules: RoutineSchedule[], vitals: VitalReading[]): void {
  if (!schedules.length && !vitals.length) return;
  dayCache.update((days) =>
    Object.fromEntries(Object.entries({ ...days, [key]: { schedules, vitals } }).slice(-cachedDays))
  );
}

export function forgetDay(key: string): void {
  dayCache.update((days) => Object.fromEntries(Object.entries(days).filter(([other]) => other !== key)));
}

/** The day on screen and its records, live. However quickly days are changed, only the last one's records show. */
export function createDay() {
  let date = $state.raw(midnightDaysAgo(0));
  let today = $state.raw(midnightDaysAgo(0));
  let schedules = $state.raw<RoutineSchedule[]>([]);
  let readings = $state.raw<VitalReading[]>([]);
  let isLoading = $state(true);
  let hasFailed = $state(false);
  const distance = $derived(daysBetween(today, date));
  let stop = () => {};

  /** Shows a senior's day; settles when it is known or will be any moment. */
  async function load(seniorId: string, day: Date): Promise<void> {
    stop();
    today = clockOf(seniorId).today;
    date = day;
    const key = dayKey(seniorId, date);
    const known = get(dayCache)[key];
    schedules = known?.schedules ?? [];
    readings = known?.vitals ?? [];
    isLoading = !known;
    hasFailed = false;

    const arrived = { schedules: false, readings: false, wait: !!known };
    let cacheTimer: ReturnType<typeof setTimeout> | undefined;
    function handleArrival(what: keyof typeof arrived): void {
      arrived[what] = true;
      if (Object.values(arrived).every(Boolean)) isLoading = false;
      if (what === 'wait') return;
      clearTimeout(cacheTimer);
      cacheTimer = setTimeout(() => rememberDay(key, schedules, readings), cachePause);
    }

    let isCurrent = true;
    const stops = [
      subscribeDaySchedules(seniorId, date, (list) => {
        hasFailed = !list;
        if (!list) return;
        schedules = list;
        handleArrival('schedules');
      }),
      subscribeDayVitals(seniorId, date, (list) => {
        readings = list;
        handleArrival('readings');
      })
    ];
    stop = () => {
      isCurrent = false;
      clearTimeout(cacheTimer);
      for (const stopListening of stops) stopListening();
    };

    if (known) return;
    await delay(shortestWait);
    if (isCurrent) handleArrival('wait');
  }

  return {
    load,
    stop: () => stop(),
    /** Midnight of the day on screen. */
    get date() {
      return date;
    },
    /** Midnight of the day that was today when the day on screen was chosen. */
    get today() {
      return today;
    },
    get isToday() {
      return distance === 0;
    },
    get isPast() {
      return distance < 0;
    },
    get schedules() {
      return schedules;
    },
    get readings() {
      return readings;
    },
    get isLoading() {
      return isLoading;
    },
    /** The occurrences couldn't be read. Those of the last visit stay; without any, the day is still loading. */
    get hasFailed() {
      return hasFailed;
    }
  };
}

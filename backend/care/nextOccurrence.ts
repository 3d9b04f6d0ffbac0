// When a routine rings next: plain calculation, without clocks or records.
import {
  type CalendarDate,
  fromAbsolute,
  parseDate,
  Time,
  toCalendarDate,
  toCalendarDateTime,
  toZoned
} from '@internationalized/date';
import type { Routine } from '#stores/records/types.ts';
import type { Stored } from './records.ts';

export type Schedule = Pick<
  Stored<Routine>,
  'time' | 'timezone' | 'frequencyType' | 'selectedDays' | 'intervalValue' | 'endDate'
> & {
  /** Noon UTC of the day; old records have a text. */
  specificDate: Date | string | null;
  specificDates: readonly (Date | string)[];
};

const weekdays = ['sunday', 'monday', 'tuesday', 'wednesday', 'thursday', 'friday', 'saturday'];
const day = 24 * 60;

/** The calendar day that a stored date stands for, wherever it is read. */
function toDay(date: Date | string | null | undefined): CalendarDate | undefined {
  const text = date instanceof Date ? date.toISOString() : String(date);
  return /^\d{4}-\d\d-\d\d/.test(text) ? parseDate(text.slice(0, 10)) : undefined;
}

/** Minutes since midnight; undefined for a text that is no time. */
export function toMinutes(time: unknown): number | undefined {
  const [, hours, minutes] = /^(\d{1,2}):(\d{1,2})$/.exec(String(time)) ?? [];
  const result = Number(hours) * 60 + Number(minutes);
  return Number(minutes) < 60 && result < day ? result : undefined;
}

const zones = new Map<unknown, string>();

/** A zone that this machine knows; a routine without one runs on the machine's own. */
export function toZone(timezone: unknown): string {
  let zone = zones.get(timezone);
  if (zone) return zone;
  try {
    zone = new Intl.DateTimeFormat('en', { timeZone: String(timezone || undefined) }).resolvedOptions().timeZone;
  } catch {
    zone = new Intl.DateTimeFormat().resolvedOptions().timeZone;
  }
  // Looking a zone up takes longer than all the rest.
  zones.set(timezone, zone);
  return zone;
}

/** The moment when clocks in the zone show this time. One that they skip gives the first minute after it, one that
 * they show twice the first. */
export function toMoment(date: CalendarDate, minutes: number, zone: string): Date {
  const days = Math.floor(minutes / day);
  const time = new Time(Math.floor((minutes - days * day) / 60), minutes % 60);
  const wanted = toCalendarDateTime(date.add({ days }), time);
  // No clock has ever skipped more than a day.
  for (let skipped = 0; skipped <= day; skipped++) {
    const local = wanted.add({ minutes: skipped });
    const moment = toZoned(local, zone, 'earlier');
    if (toCalendarDateTime(moment).compare(local) === 0) return moment.toDate();
  }
  throw new RangeError(`Clocks in ${zone} never show ${wanted}.`);
}

export const dayAt = (moment: Date, zone: string) => toCalendarDate(fromAbsolute(moment.getTime(), zone));

type Days = (schedule: Schedule, from: CalendarDate, previous?: CalendarDate) => Iterable<CalendarDate>;

/** The calendar ends there: adding days to its last one gives the same day for ever. */
const lastYear = 9999;

function* every(step: number, first: CalendarDate): Iterable<CalendarDate> {
  for (let next = first; next.year < lastYear; next = next.add({ days: step })) yield next;
}

const everyDay: Days = (_, from) => every(1, from);

/** The days on which a routine rings, in order, from a given one on. */
const frequencies: Record<string, Days> = {
  'every-day': everyDay,
  'every-x-hours': everyDay,
  *'select-days'({ selectedDays }, from) {
    const isWanted = (date: CalendarDate) => selectedDays.includes(weekdays[date.toDate('UTC').getUTCDay()]!);
    const week = [0, 1, 2, 3, 4, 5, 6].map((days) => from.add({ days })).filter(isWanted);
    for (const weeks of [0, 1, 2]) for (const date of week) yield date.add({ weeks });
  },
  'every-x-days'({ intervalValue }, from, previous) {
    if (!previous) return every(1, from);
    const step = toInterval(intervalValue);
    const passed = Math.max(0, from.toDate('UTC').getTime() - previous.toDate('UTC').getTime()) / (day * 60_000);
    return every(step, previous.add({ days: Math.ceil(passed / step) * step }));
  },
  'one-time-only': ({ specificDate }) => [toDay(specificDate)].filter((date) => !!date),
  'specific-dates': ({ specificDates }, from) =>
    specificDates
      .flatMap((date) => toDay(date) ?? [])
      .filter((date) => date.compare(from) >= 0)
      .sort((a, b) => a.compare(b))
};

const longestInterval = 3660;

function toInterval(value: unknown): number {
  const interval = Math.max(1, Math.round(Number(value) || 1));
  if (interval > longestInterval) throw new RangeError(`${interval} is no interval.`);
  return interval;
}

/** The moments at which a routine rings, in order, from shortly before a given one on. */
function* momentsFrom(schedule: Schedule, after: Date, zone: string, previous?: Date): Iterable<Date> {
  const first = toMinutes(schedule.time);
  const daysOf = frequencies[schedule.frequencyType];
  if (first === undefined || !daysOf) return;
  const step = previous && schedule.frequencyType === 'every-x-hours' ? toInterval(schedule.intervalValue) * 60 : day;
  if (previous && day % step) {
    // Hours that don't fit into a day count on: beginning anew each day would bring two doses too close together.
    const passed = Math.floor(Math.max(0, after.getTime() - previous.getTime()) / (step * 60_000));
    for (let count = passed; ; count++) yield new Date(previous.getTime() + count * step * 60_000);
  }
  // Alarms of the day before may reach into this one.
  for (const date of daysOf(schedule, dayAt(after, zone).subtract({ days: 1 }), previous && dayAt(previous, zone))) {
    for (let minutes = first; minutes < first + day; minutes += step) yield toMoment(date, minutes, zone);
  }
}

/**
 * The first moment after the given one at which the routine rings; undefined when there is none. Every few days or hours
 * are counted from a `previous` occurrence; without one they begin when the clock next shows the routine's time.
 */
export function nextOccurrence(schedule: Schedule, after: Date, previous?: Date): Date | undefined {
  const zone = toZone(schedule.timezone);
  const last = toDay(schedule.endDate);
  for (const moment of momentsFrom(schedule, after, zone, previous)) {
    if (last && dayAt(moment, zone).compare(last) > 0) return undefined;
    if (moment > after) return moment;
  }
  return undefined;
}

// The reminders that lead up to a visit to the doctor: plain calculation, without clocks or records.
import { type CalendarDate, fromAbsolute } from '@internationalized/date';
import { counted } from '#lib/multi/utils/numbers.ts';
import type { Routine } from '#stores/records/types.ts';
import { dayAt, nextOccurrence, type Schedule, toMinutes, toMoment, toZone } from './nextOccurrence.ts';

export type Appointment = Schedule &
  Pick<
    Routine,
    'appointmentReminderTemplate' | 'appointmentQuietFrom' | 'appointmentQuietUntil' | 'appointmentFastingRequired'
  >;

export type Reminder = { at: Date; label: string };

type Template = {
  /** Days before the visit. A day named twice has a second reminder in the evening. */
  days: number[];
  /** Hours before the visit. */
  hours: number[];
};

const steps = (from: number, to: number, by: number) =>
  Array.from({ length: Math.floor((from - to) / by) + 1 }, (_, index) => from - index * by);

const templates: Record<string, Template> = {
  casual: { days: [7, 1], hours: [] },
  standard: { days: [30, 7, 2], hours: [2] },
  important: { days: [30, 14, 7, 3, 2, 1, 1], hours: [1] },
  'far-away': { days: [...steps(360, 30, 30), 21, 14, 7, 5, 3, 1, 1], hours: [1] },
  'surgery-major': { days: [...steps(364, 14, 14), 11, 8, ...steps(7, 3, 1), 2, 2, 1, 1], hours: steps(12, 2, 2) }
};

const breakfast = 8 * 60;
const morning = 9 * 60;
const evening = 18 * 60;

/**
 * The app looks for "2 days", "1 day", "hr" and "Morning of" anywhere in the label to tell what the senior has to do now.
 * "21 days" would send her to the visit without breakfast three weeks early, so longer times are told in weeks and months.
 */
function labelOf(days: number): string {
  if (days % 30 === 0) return `${counted(days / 30, 'month')} before`;
  if (days % 7 === 0) return `${counted(days / 7, 'week')} before`;
  if (days > 10) return `${counted(Math.floor(days / 7), 'week')} and ${counted(days % 7, 'day')} before`;
  return `${counted(days, 'day')} before`;
}

/** The hours in which reminders are welcome, whichever way round they were entered. */
function welcomeHours({ appointmentQuietFrom, appointmentQuietUntil }: Appointment): [from: number, until: number] {
  const from = toMinutes(appointmentQuietFrom) ?? 8 * 60;
  const until = toMinutes(appointmentQuietUntil) ?? 21 * 60;
  return from === until ? [0, 24 * 60 - 1] : [Math.min(from, until), Math.max(from, until)];
}

/** All reminders after the given moment, in order. Within the last hour before the visit there is one at its time. */
export function appointmentReminders(appointment: Appointment, after: Date): Reminder[] {
  const visit = nextOccurrence(appointment, after);
  return visit ? remindersOf(appointment, visit, after) : [];
}

function remindersOf(appointment: Appointment, visit: Date, after: Date): Reminder[] {
  const zone = toZone(appointment.timezone);
  const visitDay = dayAt(visit, zone);
  const [from, until] = welcomeHours(appointment);
  const { days, hours } = templates[appointment.appointmentReminderTemplate ?? ''] ?? templates.standard!;

  /** The next welcome moment or, when that would be too late, the last one before. */
  function place(date: CalendarDate, minutes: number): Date {
    const isLate = minutes > until;
    const next = isLate ? toMoment(date.add({ days: 1 }), from, zone) : toMoment(date, Math.max(from, minutes), zone);
    return next < visit ? next : toMoment(isLate ? date : date.subtract({ days: 1 }), until, zone);
  }

  /** Such a reminder stays on its day, which its label names. */
  const daysBefore = (before: number, minutes: number) => ({
    at: place(visitDay.subtract({ days: before }), Math.min(minutes, until)),
    label: labelOf(before)
  });

  const early = days.map((before, index) => daysBefore(before, days.indexOf(before) === index ? morning : evening));
  const start = toMinutes(appointment.time)!;
  // The morning is too late to begin a fast, or to hear of a visit that is less than an hour away by then.
  const isTight = start > from && start < from + 60;
  if (appointment.appointmentFastingRequired || isTight) early.push(daysBefore(1, evening));
  const late = hours.flatMap((before) => {
    const at = fromAbsolute(visit.getTime() - before * 3_600_000, zone);
    if (at.day !== visitDay.day) return [];
    return { at: place(visitDay, at.hour * 60 + at.minute), label: `${counted(before, 'hr')} before` };
  });
  // Who welcomes reminders round the clock still wants none at midnight.
  const today = [{ at: place(visitDay, Math.min(breakfast, start - 120)), label: 'Morning of' }, ...late].map(
    (reminder) =>
      // What had to move to the day before must not speak of today.
      dayAt(reminder.at, zone).compare(visitDay) < 0 ? { ...reminder, label: labelOf(1) } : reminder
  );

  /** Of several at the same time the latest counts: it knows best what there is to do. */
  const reminders = new Map([...early, ...today].map((reminder) => [reminder.at.getTime(), reminder]));
  const ahead = [...reminders.values()].filter(({ at }) => at > after && at < visit);
  // A visit before the welcome hours, or one entered at short notice, still gets a reminder while there is time to go.
  const lastCall = { at: new Date(visit.getTime() - 3_600_000), label: '1 hr before' };
  const hasOneThatDay = ahead.some(({ at }) => dayAt(at, zone).compare(visitDay) === 0);
  if (!hasOneThatDay && lastCall.at > after) ahead.push(lastCall);
  if (!ahead.length) return [{ at: visit, label: 'Morning of' }];
  return ahead.sort((a, b) => a.at.getTime() - b.at.getTime());
}

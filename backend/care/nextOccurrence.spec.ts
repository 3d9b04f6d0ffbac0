// @vitest-environment node
import { describe, expect, it } from 'vitest';
import { type Appointment, appointmentReminders } from './appointments.ts';
import { type Alarm, nextAlarm, nextOccurrence, type Schedule } from './nextOccurrence.ts';

const noon = (day: string) => new Date(`${day}T12:00:00Z`);

/** Rings at 08:00 in Berlin. */
const aSchedule = (own: Partial<Schedule>): Schedule => ({
  time: '08:00',
  timezone: 'Europe/Berlin',
  frequencyType: 'every-day',
  selectedDays: [],
  specificDate: null,
  specificDates: [],
  intervalValue: null,
  endDate: null,
  ...own
});

/** The next few moments, as UTC. */
function next(own: Partial<Schedule>, after: string, last?: string): string[] {
  const schedule = aSchedule(own);
  const planned = (at: Date) => ({ at, timezone: schedule.timezone });
  const found: string[] = [];
  let at = nextOccurrence(schedule, new Date(after), last ? planned(new Date(last)) : undefined);
  for (; at && found.length < 3; at = nextOccurrence(schedule, at, planned(at))) {
    found.push(at.toISOString().slice(0, 16));
  }
  return found;
}

describe('the next time of a routine', () => {
  const cases: [name: string, own: Partial<Schedule>, after: string, expected: string[], last?: string][] = [
    ['later today', {}, '2026-02-02T06:59:59Z', ['2026-02-02T07:00', '2026-02-03T07:00', '2026-02-04T07:00']],
    [
      'never the moment itself',
      {},
      '2026-02-02T07:00:00Z',
      ['2026-02-03T07:00', '2026-02-04T07:00', '2026-02-05T07:00']
    ],
    [
      "in the senior's day, not in UTC's",
      { time: '07:30', timezone: 'Pacific/Auckland' },
      '2026-02-02T18:00:00Z',
      ['2026-02-02T18:30', '2026-02-03T18:30', '2026-02-04T18:30']
    ],
    [
      'on picked days, in whatever order they were picked',
      { frequencyType: 'select-days', selectedDays: ['friday', 'monday'] },
      '2026-02-02T08:00:00Z',
      ['2026-02-06T07:00', '2026-02-09T07:00', '2026-02-13T07:00']
    ],
    ['never without picked days', { frequencyType: 'select-days' }, '2026-02-02T08:00:00Z', []],
    [
      'on single dates, past ones left out',
      { frequencyType: 'specific-dates', specificDates: [noon('2026-03-01'), noon('2026-02-01'), noon('2026-02-20')] },
      '2026-02-02T08:00:00Z',
      ['2026-02-20T07:00', '2026-03-01T07:00']
    ],
    [
      'once',
      { frequencyType: 'one-time-only', specificDate: noon('2026-02-02') },
      '2026-02-02T06:00:00Z',
      ['2026-02-02T07:00']
    ],
    [
      'not in the past',
      { frequencyType: 'one-time-only', specificDate: noon('2026-02-02') },
      '2026-02-02T07:00:00Z',
      []
    ],
    [
      'every third day, from the day after it was made too late for that day',
      { frequencyType: 'every-x-days', intervalValue: 3 },
      '2026-01-05T12:00:00Z',
      ['2026-01-06T07:00', '2026-01-09T07:00', '2026-01-12T07:00']
    ],
    [
      'every third day, months later and over a clock change',
      { frequencyType: 'every-x-days', intervalValue: 3, time: '20:00' },
      '2026-03-27T20:00:00Z',
      ['2026-03-30T18:00', '2026-04-02T18:00', '2026-04-05T18:00'],
      '2026-01-05T19:00:00Z'
    ],
    [
      'every 8 hours, from the first time on',
      { frequencyType: 'every-x-hours', intervalValue: 8, time: '22:00' },
      '2026-02-02T11:00:00Z',
      ['2026-02-02T21:00', '2026-02-03T05:00', '2026-02-03T13:00']
    ],
    [
      'every 7 hours, also over the next morning',
      { frequencyType: 'every-x-hours', intervalValue: 7 },
      '2026-02-02T22:00:00Z',
      ['2026-02-03T04:00', '2026-02-03T11:00', '2026-02-03T18:00'],
      '2026-02-02T07:00:00Z'
    ],
    [
      'every 48 hours, until the last day',
      { frequencyType: 'every-x-hours', intervalValue: 48, endDate: noon('2026-02-05') },
      '2026-02-02T06:00:00Z',
      ['2026-02-02T07:00', '2026-02-04T07:00']
    ],
    ['on the last day still', { endDate: noon('2026-02-03') }, '2026-02-02T08:00:00Z', ['2026-02-03T07:00']],
    [
      'a time that the clocks skip comes at the first minute after it',
      { time: '02:30' },
      '2026-03-28T00:00:00Z',
      ['2026-03-28T01:30', '2026-03-29T01:00', '2026-03-30T00:30']
    ],
    [
      'a time that the clocks show twice comes once',
      { time: '02:30' },
      '2026-10-24T00:00:00Z',
      ['2026-10-24T00:30', '2026-10-25T00:30', '2026-10-26T01:30']
    ],
    [
      'every 8 hours over the clock change: the local times stay',
      { frequencyType: 'every-x-hours', intervalValue: 8, time: '06:00' },
      '2026-03-28T20:00:00Z',
      ['2026-03-28T21:00', '2026-03-29T04:00', '2026-03-29T12:00'],
      '2026-03-28T13:00:00Z'
    ],
    ['never at a time that is none', { time: '25:00' }, '2026-02-02T08:00:00Z', []],
    ['never with an unknown rhythm', { frequencyType: 'whenever' }, '2026-02-02T08:00:00Z', []]
  ];
  it.each(cases)('%s', (...[, own, after, expected, last]) => expect(next(own, after, last)).toEqual(expected));
});

const weekdays = ['monday', 'tuesday', 'wednesday', 'thursday', 'friday', 'saturday', 'sunday'];
const cities: Record<string, string> = {
  Berlin: 'Europe/Berlin',
  Tokyo: 'Asia/Tokyo',
  'New York': 'America/New_York',
  'Los Angeles': 'America/Los_Angeles'
};

/** "Mo+1 08:00 ✓ (Berlin)": UTC, in the week after that of Monday, 2 February 2026; the zone is where it was planned. */
function readAlarms(text: string): Alarm[] {
  const found = text.matchAll(/\b(\w\w)([+-]\d)? (\d\d):(\d\d):?(\d\d)?(?: ([✓–]))?(?: \((.+?)\))?/g);
  return [...found].map(([, day = '', weeks, hours, minutes, seconds, sign, city = '']) => {
    const date = 2 + weekdays.findIndex((name) => name.startsWith(day.toLowerCase())) + 7 * Number(weeks ?? 0);
    const at = new Date(Date.UTC(2026, 1, date, Number(hours), Number(minutes), Number(seconds ?? 0)));
    return { at, timezone: cities[city] ?? 'UTC', isDone: sign === '✓' };
  });
}
const readMoment = (text: string) => readAlarms(text)[0];

/** "every 4 h from 08:30 (was 08:00), made Mo 12:00": what stands in brackets is for the reader. */
function readRoutine(text: string) {
  const [plan = '', ...facts] = text.replace(/ \(.+?\)/g, '').split(', ');
  const factOf = (name: string) => facts.find((fact) => fact.startsWith(name))?.slice(name.length + 1);
  const [, interval, unit] = /every (\d+) (h|days)/.exec(plan) ?? [];
  const selectedDays = weekdays.filter((name) => plan.toLowerCase().includes(name));
  const frequencies = { h: 'every-x-hours', days: 'every-x-days', once: 'one-time-only', '': 'every-day' };
  const schedule = aSchedule({
    time: /\d\d:\d\d/.exec(plan)![0],
    timezone: cities[factOf('in') ?? ''] ?? 'UTC',
    frequencyType: selectedDays.length
      ? 'select-days'
      : frequencies[(unit ?? /^once/.exec(plan)?.[0] ?? '') as keyof typeof frequencies],
    intervalValue: Number(interval),
    selectedDays,
    specificDate: readMoment(plan)?.at ?? null,
    endDate: readMoment(`${factOf('until')} 12:00`)?.at ?? null
  });
  return {
    schedule,
    createdAt: readMoment(factOf('made') ?? 'Mo-9 00:00')!.at,
    isMedicine: !facts.includes('a habit')
  };
}

describe('the next alarm', () => {
  // ✓ taken or called off, – neither. The routine is an old one, and for a medicine, unless it says otherwise.
  const cases = `
    the routine now                        | now         | alarms so far         | was to come       | next
    every 4 h from 10:23, made Mo 10:23:30 | Mo 10:23:30 |                       |                   | Mo 14:23
    every 8 h from 22:00, made Mo 12:00    | Mo 12:00    |                       |                   | Mo 22:00
    every 8 h from 22:00, made Mo 23:00    | Tu 00:30    |                       | Tu 06:00          | Tu 06:00
    every 4 h from 08:30 (was 08:00)       | Mo 12:30    | Mo 08:00 ✓ Mo 12:00 ✓ | Mo 16:00          | Mo 16:00
    every 4 h from 08:30 (the next day)    | Tu 04:00    | Tu 00:00 ✓ Tu 04:00 – |                   | Tu 08:30
    every 4 h from 22:00 (was 08:00)       | Mo 08:30    | Mo 08:00 ✓            | Mo 12:00          | Mo 12:00
    every 6 h (was 8) from 08:00           | Mo 12:30    | Mo 08:00 ✓            | Mo 16:00          | Mo 14:00
    every 6 h (was 8) from 08:00           | Mo 15:00    | Mo 08:00 ✓            | Mo 16:00          | Mo 16:00
    every 8 h from 08:00 (was daily 20:00) | Mo 12:00    | Su-1 20:00 ✓          | Mo 20:00          | Mo 16:00
    every 7 h from 08:00                   | Mo 22:30    | Mo 15:00 ✓ Mo 22:00 ✓ | Tu 05:00          | Tu 05:00
    every 7 h from 23:30, made Mo 20:00    | Mo 22:00    | Mo 23:30 ✓            |                   | Tu 06:30
    daily 22:43, in Tokyo                  | Tu 09:43    | Mo 21:43 ✓ (Berlin)   | Tu 21:43 (Berlin) | Tu 13:43
    daily 08:00, in New York               | Mo 12:00    | Mo 07:00 ✓ (Berlin)   | Tu 07:00 (Berlin) | Tu 13:00
    daily 08:00, in Los Angeles            | Mo 10:00    | Su-1 23:00 ✓ (Tokyo)  | Mo 23:00 (Tokyo)  | Mo 16:00
    daily 07:00, in Tokyo                  | Mo 12:00    | Mo 06:00 ✓ (Berlin)   | Tu 06:00 (Berlin) | Mo 22:00
    daily 18:00 (was another medicine)     | Mo 10:00    |                       |                   | Mo 18:00
    daily 08:00                            | Mo 11:00    | Mo 08:00 ✓ Tu 08:00 ✓ | We 08:00          | We 08:00
    daily 09:00 (was 08:00)                | Mo 11:00    | Mo 08:00 ✓ Tu 08:00 ✓ | We 08:00          | We 09:00
    Tuesdays 08:00 (was Mondays)           | Mo 10:00    | Mo 08:00 ✓            | Mo+1 08:00        | Tu+1 08:00
    Tuesdays 08:00 (was Mondays)           | Mo 10:00    | Mo 08:00 –            | Mo+1 08:00        | Tu 08:00
    Sundays 20:00 (was Mondays)            | Mo 12:00    | Mo-1 20:00 ✓          | Mo 20:00          | Mo 20:00
    Fridays 08:00 (was Mondays)            | Mo 10:00    | Mo 08:00 ✓            | Mo+1 08:00        | Fr+1 08:00
    Saturdays 08:00 (was Mondays)          | Mo 10:00    | Mo 08:00 ✓            | Mo+1 08:00        | Sa 08:00
    Mondays 08:00 (was 20:00), made Su-1 10:00 | Mo 12:00 |                      | Mo 20:00          | Mo 20:00
    Tuesdays 08:00 (was daily)             | Mo 10:00    | Su-1 08:00 ✓ Mo 08:00 ✓ | Tu 08:00        | Tu+1 08:00
    every 7 days 09:00 (was 11:00)         | Mo 12:00    | Mo 11:00 ✓            | Mo+1 11:00        | Mo+1 09:00
    every 7 days 08:00 (was 20:00)         | Mo 12:00    | Mo-1 20:00 ✓          | Mo 20:00          | Mo 20:00
    every 7 days (was 30) 08:00            | Mo 12:00    | Mo-4 08:00 ✓          | We 08:00          | We 08:00
    daily 08:30 (was 08:00)                | Mo 08:10    | Mo 08:00 ✓            | Tu 08:00          | Tu 08:30
    daily 08:30 (was 08:00)                | Mo 08:10    | Mo 08:00 –            | Tu 08:00          | Mo 08:30
    daily 08:30 (was 08:00), a habit       | Mo 08:10    | Mo 08:00 ✓            | Tu 08:00          | Mo 08:30
    daily 20:00 (was 08:00)                | Mo 10:00    | Mo 08:00 ✓            | Tu 08:00          | Tu 20:00
    daily 08:00 (was 20:00)                | Mo 21:00    | Mo 20:00 ✓            | Tu 20:00          | Tu 08:00
    daily 07:00 (was 20:00)                | Mo 21:00    | Mo 20:00 ✓            | Tu 20:00          | We 07:00
    daily 08:00 (was 20:00)                | Mo 12:00    | Su-1 20:00 ✓          | Mo 20:00          | Mo 20:00
    daily 07:00 (was 20:00)                | Mo 12:00    | Su-1 20:00 ✓          | Mo 20:00          | Tu 07:00
    daily 08:00 (was 20:00), made Mo 10:00 | Mo 10:30    |                       | Mo 20:00          | Tu 08:00
    daily 09:00 (was 08:00, and rings)     | Mo 08:05    | Mo 08:00 –            | Tu 08:00          | Mo 09:00
    daily 09:00 (and then it is taken)     | Mo 08:10    | Mo 08:00 ✓            | Mo 09:00          | Tu 09:00
    once on Mo 08:00 (was 20:00)           | Mo 12:00    |                       | Mo 20:00          | none
    once on Tu 07:00 (was Mo 20:00)        | Mo 21:00    | Mo 20:00 ✓            |                   | Tu 07:00
    once on Mo 20:00, in Tokyo             | Mo 18:00    |                       | Mo 19:00 (Berlin) | Mo 19:00
    once on Mo 20:00, in Tokyo, a habit    | Mo 18:00    |                       | Mo 19:00 (Berlin) | Mo 19:00
    once on Mo 08:00 (was 20:00), in Tokyo | Mo 18:00    |                       | Mo 19:00 (Berlin) | none
    once on Mo 20:00, in New York          | Mo 18:00    |                       | Mo 19:00 (Berlin) | Tu 01:00
    once on Mo 20:00, in New York          | Mo 19:10    | Mo 19:00 ✓ (Berlin)   |                   | none
    daily 07:00 (was 20:00), until Tu      | Mo 21:00    | Mo 20:00 ✓            | Tu 20:00          | Tu 20:00
    daily 07:00 (was 20:00), until Tu      | Mo 20:05    | Mo 20:00 ✓            | Tu 07:00          | Tu 08:00
    every 7 days (was 30) 08:00, until Mo  | Mo 12:00    | Mo-4 08:00 ✓          | We 08:00          | none
  `;
  const rows = cases.trim().split('\n').slice(1);
  it.each(rows.map((row) => row.split('|').map((cell) => cell.trim())))(
    '%s at %s after %s, when %s was to come: %s',
    (routine, now, alarms, coming, expected) => {
      const { schedule, ...facts } = readRoutine(routine!);
      const past = { ...facts, alarms: readAlarms(alarms!), coming: readMoment(coming!) };
      expect(nextAlarm(schedule, readMoment(now!)!.at, past)?.at).toEqual(readMoment(expected!)?.at);
    }
  );

  it.each([
    ['07:00', 'UTC', 'Mo 20:30', 'Tu 20:00', 'Tu 20:00'],
    ['21:00', 'UTC', 'Mo 20:30', 'Tu 20:00', 'Tu 21:00'],
    ['07:00', 'UTC', 'Tu 12:00', 'Tu 20:00', 'Tu 20:00'],
    ['07:00', 'UTC', 'Mo 20:05', 'Tu 07:00', 'Tu 08:00'],
    ['15:00', 'Asia/Tokyo', 'Tu 05:00', 'Tu 20:00', 'Tu 20:00'],
    ['15:00', 'Asia/Tokyo', 'Mo 20:05', 'Tu 06:00 (Tokyo)', 'Tu 08:00']
  ])(
    'passes over no date that was picked: %s in %s at %s, when %s was to come: %s',
    (time, timezone, now, coming, expected) => {
      const specificDates = ['2026-02-02', '2026-02-03', '2026-02-06'].map(noon);
      const schedule = aSchedule({ frequencyType: 'specific-dates', specificDates, time, timezone });
      const alarms = readAlarms('Mo 20:00 ✓');
      const past = { createdAt: noon('2026-02-01'), isMedicine: true, alarms, coming: readMoment(coming) };
      expect(nextAlarm(schedule, readMoment(now)!.at, past)?.at).toEqual(readMoment(expected)!.at);
    }
  );
});

/** A visit at 10:30 in Berlin on Friday, 12 June 2026. */
const anAppointment = (own: Partial<Appointment> = {}): Appointment => ({
  ...aSchedule({ frequencyType: 'one-time-only', specificDate: noon('2026-06-12'), time: '10:30' }),
  appointmentReminderTemplate: 'standard',
  appointmentQuietFrom: '08:00',
  appointmentQuietUntil: '21:00',
  ...own
});

const berlin = new Intl.DateTimeFormat('sv', { timeZone: 'Europe/Berlin', dateStyle: 'short', timeStyle: 'short' });
const reminders = (own: Partial<Appointment>, after: string) =>
  appointmentReminders(anAppointment(own), new Date(after)).map(({ at, label }) => `${berlin.format(at)} ${label}`);

describe('the reminders of an appointment', () => {
  const cases: [name: string, own: Partial<Appointment>, after: string, expected: string[]][] = [
    [
      'lead up to the visit',
      {},
      '2026-05-01T00:00:00Z',
      [
        '2026-05-13 09:00 1 month before',
        '2026-06-05 09:00 1 week before',
        '2026-06-10 09:00 2 days before',
        '2026-06-12 08:00 Morning of',
        '2026-06-12 08:30 2 hrs before'
      ]
    ],
    [
      'come twice on the day before an important one',
      { appointmentReminderTemplate: 'important' },
      '2026-06-10T12:00:00Z',
      [
        '2026-06-11 09:00 1 day before',
        '2026-06-11 18:00 1 day before',
        '2026-06-12 08:00 Morning of',
        '2026-06-12 09:30 1 hr before'
      ]
    ],
    ['come in time at short notice', {}, '2026-06-12T07:00:00Z', ['2026-06-12 09:30 1 hr before']],
    ['are one at the visit when nothing else is left', {}, '2026-06-12T08:00:00Z', ['2026-06-12 10:30 Morning of']],
    ['are over with the visit', {}, '2026-06-12T08:30:00Z', []],
    [
      'come the evening before an early visit, and once more in time for it',
      { time: '07:30', appointmentReminderTemplate: 'casual' },
      '2026-06-10T12:00:00Z',
      ['2026-06-11 09:00 1 day before', '2026-06-11 21:00 1 day before', '2026-06-12 06:30 1 hr before']
    ],
    [
      'come the evening before a fast, also when the day ends early',
      { appointmentFastingRequired: true, appointmentQuietUntil: '17:00' },
      '2026-06-10T12:00:00Z',
      ['2026-06-11 17:00 1 day before', '2026-06-12 08:00 Morning of', '2026-06-12 08:30 2 hrs before']
    ],
    [
      'come the evening before when the morning leaves no time to go',
      { time: '08:15' },
      '2026-06-10T12:00:00Z',
      ['2026-06-11 18:00 1 day before', '2026-06-12 08:00 2 hrs before']
    ],
    [
      'wait for the morning when all hours are welcome',
      { appointmentQuietFrom: '00:00', appointmentQuietUntil: '23:59' },
      '2026-06-10T12:00:00Z',
      ['2026-06-12 08:00 Morning of', '2026-06-12 08:30 2 hrs before']
    ],
    [
      'keep to the hours that were entered the wrong way round',
      { appointmentQuietFrom: '21:00', appointmentQuietUntil: '10:00' },
      '2026-06-11T12:00:00Z',
      ['2026-06-11 18:00 1 day before', '2026-06-12 10:00 2 hrs before']
    ]
  ];
  it.each(cases)('%s', (_, own, after, expected) => expect(reminders(own, after)).toEqual(expected));

  it.each(['casual', 'standard', 'important', 'far-away', 'surgery-major'])(
    'tell what to do only when it is time for it (%s)',
    (appointmentReminderTemplate) => {
      const all = appointmentReminders(anAppointment({ appointmentReminderTemplate }), new Date('2025-06-01'));
      const visit = new Date('2026-06-12T08:30:00Z').getTime();
      for (const { at, label } of all) {
        const hours = (visit - at.getTime()) / 3_600_000;
        expect([label, /hr|Morning of/.test(label)]).toEqual([label, hours < 10]);
        expect([label, /1 day/.test(label)]).toEqual([label, hours >= 10 && hours < 34]);
        expect([label, /2 days/.test(label)]).toEqual([label, hours >= 34 && hours < 58]);
      }
    }
  );
});

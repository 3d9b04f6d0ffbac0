// @vitest-environment node
import { describe, expect, it } from 'vitest';
import { type Appointment, appointmentReminders } from './appointments.ts';
import { nextOccurrence, type Schedule } from './nextOccurrence.ts';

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

// @vitest-environment node
// Random routines of medicines live forty days each through the whole engine, over the changes of the clocks: the alarms
// are answered, put off, missed and corrected, doses are called off or taken ahead, and the routine is edited, paused, reset
// and taken on journeys. `LIVES=1000-3000` lives through others.
import { expect, it } from 'vitest';
import type { Context } from '../context.ts';
import type { Fields } from '../firestore/documents.ts';
import { newRoutine } from '../seed.ts';
import { createStage } from '../stage.ts';
import type { Occurrence } from './records.ts';

const minute = 60_000;
const hour = 60 * minute;
const day = 24 * hour;
const zones = ['UTC', 'Europe/Berlin', 'America/New_York', 'America/Los_Angeles', 'Asia/Tokyo', 'Pacific/Auckland'];
const weekdays = ['monday', 'tuesday', 'wednesday', 'thursday', 'friday', 'saturday', 'sunday'];

/** The same seed gives the same numbers. */
function createDice(seed: number) {
  let state = seed * 2_654_435_761;
  function roll(): number {
    state = (state + 0x6d2b79f5) | 0;
    const mixed = Math.imul(state ^ (state >>> 15), 1 | state);
    const more = (mixed + Math.imul(mixed ^ (mixed >>> 7), 61 | mixed)) ^ mixed;
    return ((more ^ (more >>> 14)) >>> 0) / 2 ** 32;
  }
  const upTo = (most: number) => Math.floor(roll() * most);
  return { roll, upTo, pick: <T>(list: readonly T[]): T => list[upTo(list.length)]! };
}

type Plan = {
  isActive: boolean;
  frequencyType: string;
  intervalValue: number;
  selectedDays: string[];
  timezone: string;
};

/** How near two doses may come to each other, and how long the next alarm may keep one waiting. */
function limitsOf({ frequencyType, intervalValue, selectedDays }: Plan): { least: number; most: number } {
  // An hour more for a change of the clocks.
  if (frequencyType === 'every-x-hours') {
    return { least: (intervalValue * hour) / 2, most: 1.5 * intervalValue * hour + hour };
  }
  const picked = weekdays.flatMap((name, index) => (selectedDays.includes(name) ? index : []));
  const distances = {
    'every-day': [1],
    'every-x-days': [intervalValue],
    'select-days': picked.map((one, index) => (picked[index + 1] ?? picked[0]! + 7) - one)
  }[frequencyType]!;
  const usual = Math.min(...distances) * day;
  const least = usual < 2 * day ? usual / 2 : (usual * 2) / 3;
  return { least, most: Math.max(...distances) * day + Math.max(least, day) + hour };
}

/** What went wrong in a life. */
async function live(seed: number): Promise<string[]> {
  const { roll, upTo, pick } = createDice(seed);
  const begin = Date.UTC(2026, pick([1, 2, 8, 9]), 1 + upTo(28), upTo(24), upTo(60));
  const { documents, plan, play } = createStage({} as Context, new Date(begin), new Date(begin + 40 * day));
  const travels = roll() < 0.4;
  const faults: string[] = [];

  const newTime = () => ({ time: [upTo(24), upTo(60)].map((part) => String(part).padStart(2, '0')).join(':') });
  const newMedicine = () => ({
    meds: [{ id: '', name: pick(['Aspirin', 'Insulin']), type: 'pill', dose: '', amount: 1 }]
  });
  const newFrequency = () => {
    const frequencyType = pick(['every-day', 'every-day', 'every-x-days', 'select-days', 'every-x-hours']);
    const intervalValue = pick(frequencyType === 'every-x-hours' ? [4, 6, 7, 8, 12, 24] : [2, 3, 7, 14]);
    return { frequencyType, intervalValue, selectedDays: [...weekdays.filter(() => roll() < 0.3), pick(weekdays)] };
  };

  const routine = () => documents.get<Plan>('routines/pills')!;
  const occurrences = () =>
    documents.query<Occurrence>('routineSchedules', { orderBy: 'scheduledTime' }).filter(({ data }) => !data.isDeleted);
  const upcoming = () => occurrences().filter(({ data }) => data.status === 'upcoming');
  const write = (path: string, now: Date, data: Fields) =>
    documents.commit([{ update: path, data: { ...data, updatedAt: now } }]);

  /** When the doses that were taken were due, by occurrence. */
  const taken = new Map<string, number>();
  /** Alarms that were ended before their time. */
  const endedAhead: number[] = [];
  /** The last alarm, and the plans since then. */
  let last: number | undefined;
  let plans: Plan[] = [];
  let changedMedicineAt = 0;

  const dayOf = (time: number) => new Date(time).toLocaleDateString('en', { timeZone: routine().timezone });
  /** The days that had a dose, also one that was ended before its time. */
  const served = new Set<string>();
  /** When it became a daily pill or something else, with what it has been since. */
  const turns: { at: number; isDaily: boolean }[] = [];
  function turn(now: Date) {
    const { frequencyType, isActive } = routine();
    turns.push({ at: +now, isDaily: frequencyType === 'every-day' && isActive });
  }

  function edit(now: Date, data: Fields) {
    write('routines/pills', now, data);
    plans.push(routine());
    if (['frequencyType', 'isActive'].some((name) => name in data)) turn(now);
    // No wait with a pause in it is too long, and another medicine may come at any time.
    if ('isActive' in data) last = undefined;
    if (!('meds' in data)) return;
    taken.clear();
    changedMedicineAt = +now;
  }

  function expectSoonEnough(at: number) {
    const most = Math.max(...plans.map((one) => limitsOf(one).most));
    const waited = last ? at - Math.max(last, ...endedAhead.filter((one) => one < at)) : 0;
    // A journey west makes a day longer.
    if (waited > most + (travels ? day / 2 : 0)) faults.push(`${waited / hour} hours without an alarm`);
    last = at;
    plans = [routine()];
  }

  function expectApart(at: number) {
    const { frequencyType } = routine();
    for (const dose of taken.values()) {
      const distance = Math.abs(at - dose);
      const isOnOneDay =
        !travels && frequencyType !== 'every-x-hours' && distance < 2 * day && dayOf(at) === dayOf(dose);
      if (distance < limitsOf(routine()).least || isOnOneDay) faults.push(`${distance / hour} hours between two doses`);
    }
  }

  /** A daily pill of somebody who stays at home has a dose on each day, whatever its hours were. */
  function expectNoEmptyDay() {
    for (let time = begin + day; time < begin + 39 * day && !travels; time += day) {
      const name = dayOf(time);
      const isWithin = ({ at }: { at: number }) => dayOf(at) === name;
      const isDaily = turns.findLast(({ at }) => at < time)?.isDaily && !turns.some(isWithin);
      if (isDaily && !served.has(name)) faults.push(`no dose on ${name}`);
    }
  }

  function answer(id: string, now: Date) {
    const path = `routineSchedules/${id}`;
    const { status, scheduledTime, snoozeCount } = documents.get<Occurrence>(path)!;
    if (status !== 'active') return;
    const chance = roll();
    if (chance < 0.75) {
      taken.set(id, +scheduledTime);
      write(path, now, { userAction: 'taken' });
    } else if (chance < 0.85) {
      write(path, now, { status: 'snoozed', snoozeCount: snoozeCount + 1 });
      plan(+now + 22 * minute, (later) => answer(id, later));
    } else if (chance < 0.92) write(path, now, { userAction: 'skipped' });
    if (roll() < 0.07) plan(+now + (1 + upTo(20)) * hour, (later) => correct(id, later));
  }

  function correct(id: string, now: Date) {
    const path = `routineSchedules/${id}`;
    const { userAction, scheduledTime, isDeleted } = documents.get<Occurrence>(path)!;
    if (isDeleted || +scheduledTime < changedMedicineAt) return;
    const isTaken = userAction !== 'taken';
    if (isTaken) taken.set(id, +scheduledTime);
    else taken.delete(id);
    write(path, now, { status: 'executed', userAction: isTaken ? 'taken' : 'skipped', resolvedAt: now });
  }

  function endAhead(now: Date, data: Fields) {
    const [next] = upcoming();
    if (!next) return;
    if (data.userAction === 'taken') taken.set(next.id, +next.data.scheduledTime);
    endedAhead.push(+next.data.scheduledTime);
    served.add(dayOf(+next.data.scheduledTime));
    // What was taken also keeps the hours before it free, where a changed plan would have put another dose.
    if (data.userAction === 'taken') served.add(dayOf(+next.data.scheduledTime - day));
    write(next.path, now, { ...data, resolvedAt: now });
  }

  documents.onCommit((changes) => {
    for (const { collection, id, before, after } of changes) {
      if (collection !== 'routineSchedules') continue;
      const [old, fresh] = [before, after] as unknown as [Occurrence | undefined, Occurrence];
      const due = +fresh.scheduledTime;
      if (!old) plan(due + (1 + upTo(25)) * minute, (now) => answer(id, now));
      if (!fresh.care?.startedAt || old?.care?.startedAt) continue;
      served.add(dayOf(due));
      expectApart(due);
      expectSoonEnough(due);
    }
  });

  const deeds: ((now: Date) => void)[] = [
    ...Array<(now: Date) => void>(4).fill((now) => edit(now, newTime())),
    (now) => edit(now, newFrequency()),
    (now) => edit(now, { ...newFrequency(), ...newTime() }),
    (now) => edit(now, travels ? { timezone: pick(zones) } : newTime()),
    (now) => edit(now, { details: `${+now}` }),
    (now) => edit(now, newMedicine()),
    (now) => edit(now, { ...newMedicine(), ...newTime() }),
    (now) => {
      edit(now, { isActive: false });
      plan(+now + (0.5 + upTo(40)) * hour, (later) => edit(later, { isActive: true }));
    },
    (now) => edit(now, {}),
    (now) => {
      for (const { path } of occurrences()) write(path, now, { isDeleted: true });
      plan(+now + 1000, (later) => edit(later, {}));
    },
    (now) => endAhead(now, { isDeleted: true }),
    (now) => endAhead(now, { status: 'executed', userAction: 'taken' }),
    (now) => endAhead(now, { status: 'executed', userAction: 'skipped' })
  ];
  const own = { routineTypeCode: 'medication' as const, timezone: pick(zones), ...newFrequency(), ...newTime() };
  documents.commit([
    { set: 'routines/pills', data: newRoutine('rose', new Date(begin), 0, { ...own, ...newMedicine() }) }
  ]);
  plans.push(routine());
  turn(new Date(begin));
  for (let at = begin + hour; at < begin + 38 * day; at += (1 + upTo(5 * 24)) * hour) plan(at, pick(deeds));
  await play();
  expectNoEmptyDay();
  if (upcoming().length !== 1) faults.push(`${upcoming().length} alarms to come`);
  return faults.map((fault) => `${seed}: ${fault}`);
}

it('neither doubles nor loses a dose, whatever happens to a routine', { timeout: 3_600_000 }, async () => {
  const [from = 0, to = 0] = (process.env.LIVES ?? '0-40').split('-').map(Number);
  const faults: string[] = [];
  for (let seed = from; seed < to; seed++) faults.push(...(await live(seed)));
  expect(faults).toEqual([]);
});

// From a routine to its next occurrence: always exactly one, or one for each reminder of an appointment.
import { normalizeRoutine } from '#stores/records/normalizers.ts';
import type { Routine } from '#stores/records/types.ts';
import type { Context } from '../context.ts';
import type { DocumentWrite, Fields, Found } from '../firestore/documents.ts';
import { appointmentReminders } from './appointments.ts';
import type { Book } from './book.ts';
import { dayAt, nextOccurrence, type Schedule, toMoment, toZone } from './nextOccurrence.ts';
import type { People } from './people.ts';
import { isOver, type Occurrence } from './records.ts';

/** A routine as care needs it, whatever an old record lacks. */
type RunningRoutine = Omit<Routine, keyof Schedule> & Schedule;

type Moment = Pick<Occurrence, 'scheduledTime'> & Partial<Occurrence>;

/** With another time or interval the hours are counted anew; any other edit leaves them as they are. */
const seriesOf = ({ frequencyType, time, intervalValue }: RunningRoutine) =>
  frequencyType === 'every-x-hours' ? `${time}/${intervalValue}` : undefined;

const isDailyDose = ({ frequencyType, routineTypeCode, meds }: RunningRoutine) =>
  frequencyType !== 'every-x-hours' && (routineTypeCode === 'medication' || meds.length > 0);

/** When the routine rings after a moment, with what only its kind notes about it. */
function momentsAfter(routine: RunningRoutine, after: Date, previous?: Date): Moment[] {
  if (routine.routineTypeCode === 'doctor-appointment') {
    return appointmentReminders(routine, after).map(({ at, label, ...own }) => ({
      ...own,
      scheduledTime: at,
      appointmentReminderLabel: label,
      isAdvanceReminder: !!nextOccurrence(routine, at)
    }));
  }
  const scheduledTime = nextOccurrence(routine, after, previous);
  const series = seriesOf(routine);
  const own = routine.routineTypeCode === 'safety-check-in' ? { checkInRetryCount: 0 } : {};
  return scheduledTime ? [{ scheduledTime, ...own, ...(series && { series }) }] : [];
}

const twoDays = 48 * 3_600_000;

const timeOf = ({ scheduledTime }: Moment) => scheduledTime.getTime();
const isNext = ({ data }: Found<Occurrence>) => !!data.care?.nextStepAt && !data.isTestMode;

export type Routines = ReturnType<typeof createRoutines>;

export function createRoutines({ documents }: Pick<Context, 'documents'>, people: People, book: Book) {
  /** Stored records never change, so each is completed once. */
  const completed = new WeakMap<Fields, RunningRoutine>();

  function complete(stored: Fields): RunningRoutine {
    const routine = completed.get(stored) ?? (normalizeRoutine(stored).data as unknown as RunningRoutine);
    completed.set(stored, routine);
    return routine;
  }

  /** Undefined when it should not ring: paused, deleted, or of a closed account. */
  function runningRoutine(id: string): RunningRoutine | undefined {
    const stored = documents.get<Fields>(`routines/${id}`);
    if (!stored || typeof stored.seniorProfileId !== 'string' || !stored.seniorProfileId) return undefined;
    const routine = complete(stored);
    const isRunning = routine.isActive && !routine.isDeleted && !people.personOf(routine.seniorProfileId)?.isDeleted;
    return isRunning ? routine : undefined;
  }

  /** Latest first, and deleted ones too: emptying the history undoes no dose. */
  const dueSoFar = (id: string, now: Date): Occurrence[] =>
    documents
      .query<Occurrence>('routineSchedules', {
        where: [
          ['routineId', '==', id],
          ['scheduledTime', '<=', now]
        ],
        orderBy: ['scheduledTime', 'desc']
      })
      .map(({ data }) => data)
      .filter(({ isTestMode, isDeleted, status, care }) => {
        const isWithdrawn = isDeleted && ['upcoming', 'cancelled'].includes(status) && !care?.startedAt;
        return !isTestMode && !isWithdrawn;
      });

  /** What every few days or hours are counted from. */
  function lastDue(id: string, routine: RunningRoutine, now: Date): Date | undefined {
    const [last] = dueSoFar(id, now);
    const series = seriesOf(routine);
    return !series || last?.series === series ? last?.scheduledTime : undefined;
  }

  /** Tells the moments whose day has had its dose: medicines that are taken once a day never come twice. */
  function dosedDays(id: string, routine: RunningRoutine, now: Date): (moment: Moment) => boolean {
    if (!isDailyDose(routine)) return () => false;
    const dayOf = ({ scheduledTime }: Moment) => dayAt(scheduledTime, toZone(routine.timezone)).toString();
    const early = book.find('routineId', id, ['executed']).map(({ data }) => data);
    const taken = [...dueSoFar(id, now), ...early].filter(
      (one) => one.userAction === 'taken' && !one.isTestMode && timeOf(one) > now.getTime() - twoDays
    );
    return (moment) => taken.some((one) => dayOf(one) === dayOf(moment));
  }

  /** What is to come, after an occurrence if one is given, but never what was answered early. */
  function createNext(id: string, now: Date, previous?: Date): DocumentWrite[] {
    const routine = runningRoutine(id);
    if (!routine) return [];
    const ended = book.find('routineId', id, ['executed', 'timeout', 'failed']).filter(({ data }) => !data.isTestMode);
    const answered = new Set(ended.map(({ data }) => timeOf(data)));
    const isDosed = dosedDays(id, routine, now);
    const isDone = (moment: Moment) => answered.has(timeOf(moment)) || isDosed(moment);
    const after = previous && previous > now ? previous : now;
    let moments = momentsAfter(routine, after, previous ?? lastDue(id, routine, now));
    while (moments.length === 1 && isDone(moments[0]!)) {
      moments = momentsAfter(routine, moments[0]!.scheduledTime, moments[0]!.scheduledTime);
    }
    return moments
      .filter((moment) => !isDone(moment))
      .flatMap((moment) => book.create({ seniorProfileId: routine.seniorProfileId, routineId: id, ...moment }, now));
  }

  /** Today's dose, if its hour was moved to one that is over: it still comes when it was to, or it would never come. */
  function findOvertakenDose(id: string, now: Date): Found<Occurrence> | undefined {
    const routine = runningRoutine(id);
    if (!routine || !isDailyDose(routine) || routine.frequencyType === 'one-time-only') return undefined;
    const zone = toZone(routine.timezone);
    const today = dayAt(now, zone);
    const isToday = ({ scheduledTime }: Moment) => dayAt(scheduledTime, zone).compare(today) === 0;
    const dose = book.find('routineId', id, ['upcoming']).find((found) => isNext(found) && isToday(found.data));
    if (!dose || dosedDays(id, routine, now)(dose.data)) return undefined;
    if (dueSoFar(id, now).some((one) => isToday(one) && timeOf(one) !== timeOf(dose.data))) return undefined;
    const lastNight = new Date(toMoment(today, 0, zone).getTime() - 1);
    const moved = nextOccurrence(routine, lastNight, lastDue(id, routine, now));
    // A routine that is younger than that hour never had a dose at it.
    return moved && moved <= now && moved.getTime() > Number(routine.createdAt) ? dose : undefined;
  }

  /** After a change of the routine: what is to come is made anew, what rings or was put off goes on. */
  function renew(id: string, now: Date, { endsSnoozed = false } = {}): void {
    const isRunning = !!runningRoutine(id);
    const goesOn = ({ status, scheduledTime }: Occurrence) =>
      status === 'active' || (status === 'snoozed' && scheduledTime <= now && !endsSnoozed);
    const kept = findOvertakenDose(id, now);
    const obsolete = book
      .find('routineId', id)
      .filter((found) => found.id !== kept?.id && !isOver(found.data) && !(isRunning && goesOn(found.data)));
    const writes = [...obsolete.flatMap((found) => book.cancel(found, now)), ...(kept ? [] : createNext(id, now))];
    if (writes.length) documents.commit(writes);
  }

  /** The first occurrence of a routine that has none to come. */
  function begin(id: string, now: Date): void {
    if (book.find('routineId', id, ['upcoming']).some(({ data }) => !data.isTestMode && !isOver(data))) return;
    const writes = createNext(id, now);
    if (writes.length) documents.commit(writes);
  }

  /** All reminders of an appointment are made with it: they don't follow from each other. */
  const isAppointment = (id: string) => documents.get(`routines/${id}`)?.routineTypeCode === 'doctor-appointment';

  return {
    begin,
    renew,
    isRunning: (id: string) => !!runningRoutine(id),

    isLastDue: ({ routineId, scheduledTime }: Occurrence, now: Date) =>
      !dueSoFar(routineId, now).some((other) => other.scheduledTime > scheduledTime),

    /** What follows when an occurrence ceases to be the next one. */
    replaceNext(id: string, { routineId, scheduledTime, isTestMode }: Occurrence, now: Date): DocumentWrite[] {
      if (!routineId || isTestMode || isAppointment(routineId)) return [];
      const others = book.find('routineId', routineId, ['upcoming']).filter((other) => other.id !== id);
      return others.some(isNext) ? [] : createNext(routineId, now, scheduledTime);
    },

    /** After a dose was taken: its hour may have moved while it rang, and made a second one for the same day. */
    dropSecondDose(id: string, now: Date): void {
      const routine = runningRoutine(id);
      if (!routine) return;
      const isDosed = dosedDays(id, routine, now);
      const second = book
        .find('routineId', id)
        .filter((found) => isNext(found) && found.data.userAction === 'none' && isDosed(found.data));
      if (!second.length) return;
      documents.commit(second.flatMap((found) => book.cancel(found, now)));
      begin(id, now);
    },

    /** At a start: catches up with a change of the routine that nothing followed from yet. */
    check(id: string, now: Date): void {
      const routine = runningRoutine(id);
      const isPlanned = ({ data }: Found<Occurrence>) => {
        const justBefore = new Date(timeOf(data) - 1);
        const moments = routine ? momentsAfter(routine, justBefore, lastDue(id, routine, now)) : [];
        return moments.some((moment) => timeOf(moment) === timeOf(data));
      };
      const isNew = () => !documents.query('routineSchedules', { where: [['routineId', '==', id]], limit: 1 }).length;
      if (!book.find('routineId', id, ['upcoming']).filter(isNext).every(isPlanned)) renew(id, now);
      else if (!isAppointment(id) || isNew()) begin(id, now);
    }
  };
}

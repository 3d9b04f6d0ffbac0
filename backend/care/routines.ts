// From a routine to its next occurrence: always exactly one, or one for each reminder of an appointment.
import { normalizeRoutine } from '#stores/records/normalizers.ts';
import type { Routine } from '#stores/records/types.ts';
import type { Context } from '../context.ts';
import type { DocumentWrite, Fields, Found } from '../firestore/documents.ts';
import { appointmentReminders } from './appointments.ts';
import type { Book } from './book.ts';
import { nextOccurrence, type Schedule } from './nextOccurrence.ts';
import type { People } from './people.ts';
import type { Occurrence } from './records.ts';

/** A routine as care needs it, whatever an old record lacks. */
type RunningRoutine = Omit<Routine, keyof Schedule> & Schedule;

type Moment = Pick<Occurrence, 'scheduledTime'> & Partial<Occurrence>;

/** When the routine rings after a moment, with what only its kind notes about it. */
function momentsAfter(routine: RunningRoutine, after: Date): Moment[] {
  if (routine.routineTypeCode === 'doctor-appointment') {
    return appointmentReminders(routine, after).map(({ at, label }) => ({
      scheduledTime: at,
      appointmentReminderLabel: label
    }));
  }
  const scheduledTime = nextOccurrence(routine, after);
  const own = routine.routineTypeCode === 'safety-check-in' ? { checkInRetryCount: 0 } : {};
  return scheduledTime ? [{ scheduledTime, ...own }] : [];
}

const timeOf = ({ scheduledTime }: Moment) => scheduledTime.getTime();
const isNext = ({ data }: Found<Occurrence>) => !!data.care && !data.isTestMode;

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
    return isRunning ? { ...routine, createdAt: routine.createdAt ?? new Date(0) } : undefined;
  }

  /** What is to come after a moment, but never what was answered early. */
  function createNext(id: string, after: Date, now: Date): DocumentWrite[] {
    const routine = runningRoutine(id);
    if (!routine) return [];
    const answered = new Set(
      book.find('routineId', id, ['executed', 'timeout', 'failed']).map(({ data }) => timeOf(data))
    );
    let moments = momentsAfter(routine, after);
    while (moments.length === 1 && answered.has(timeOf(moments[0]!))) {
      moments = momentsAfter(routine, moments[0]!.scheduledTime);
    }
    return moments
      .filter((moment) => !answered.has(timeOf(moment)))
      .flatMap((moment) => book.create({ seniorProfileId: routine.seniorProfileId, routineId: id, ...moment }, now));
  }

  /** After a change of the routine: what is to come is made anew, what rings goes on. */
  function renew(id: string, now: Date): void {
    const isRunning = !!runningRoutine(id);
    const obsolete = book.find('routineId', id).filter(({ data }) => !isRunning || data.status !== 'active');
    const writes = [...obsolete.flatMap((found) => book.cancel(found, now)), ...createNext(id, now, now)];
    if (writes.length) documents.commit(writes);
  }

  /** The first occurrence of a routine that has none to come. */
  function begin(id: string, now: Date): void {
    if (book.find('routineId', id, ['upcoming']).some(({ data }) => !data.isTestMode)) return;
    const writes = createNext(id, now, now);
    if (writes.length) documents.commit(writes);
  }

  /** All reminders of an appointment are made with it: they don't follow from each other. */
  const isAppointment = (id: string) => documents.get(`routines/${id}`)?.routineTypeCode === 'doctor-appointment';

  return {
    begin,
    renew,

    /** What follows when an occurrence ceases to be the next one. */
    replaceNext(id: string, { routineId, scheduledTime, isTestMode }: Occurrence, now: Date): DocumentWrite[] {
      if (!routineId || isTestMode || isAppointment(routineId)) return [];
      const others = book.find('routineId', routineId, ['upcoming']).filter((other) => other.id !== id);
      return others.some(isNext) ? [] : createNext(routineId, scheduledTime > now ? scheduledTime : now, now);
    },

    /** At a start: catches up with a change of the routine that nothing followed from yet. */
    check(id: string, now: Date): void {
      const routine = runningRoutine(id);
      const isPlanned = ({ data }: Found<Occurrence>) => {
        const justBefore = new Date(timeOf(data) - 1);
        return !!routine && momentsAfter(routine, justBefore).some((moment) => timeOf(moment) === timeOf(data));
      };
      const isNew = () => !documents.query('routineSchedules', { where: [['routineId', '==', id]], limit: 1 }).length;
      if (!book.find('routineId', id, ['upcoming']).filter(isNext).every(isPlanned)) renew(id, now);
      else if (!isAppointment(id) || isNew()) begin(id, now);
    }
  };
}

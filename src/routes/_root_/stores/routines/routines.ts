import { get } from 'svelte/store';
import { errorReporter } from '#lib/multi/utils/clientError.ts';
import { clockOf, noteZones } from '../records/clocks.ts';
import { areRoutinesKnown, routines, routinesOwnerId, seniorZones, user } from '../records/declarations.ts';
import { listenToList } from '../services/listen.ts';
import { updateRecords } from '../services/writes.ts';
import { normalizeRoutine } from '../records/normalizers.ts';
import type { Routine } from '../records/types.ts';

const clientError = errorReporter('_root_/stores/routines');

/** The order in which routines are shown. */
function compareRoutines(one: Routine, other: Routine): number {
  if (one.sortOrderValue !== other.sortOrderValue) return one.sortOrderValue - other.sortOrderValue;
  return one.time < other.time ? -1 : Number(one.time > other.time);
}

export type Place = Pick<Routine, 'id' | 'sortOrderValue'>;

/** The list as the server told it last. */
let confirmed: Place[] = [];

/** Places that were chosen here. While moves are on their way, the server's news of earlier ones must not undo them. */
const chosenPlaces = new Map<string, number>();
let movesOnTheirWay = 0;
/** The server tells of a move soon after it has taken it. */
const newsDelay = 2000;
/** Shows the list as the server told it last, but for the chosen places. */
let showRecords = () => {};

const inChosenOrder = (list: Routine[]): Routine[] =>
  list
    .map((routine) => {
      const sortOrderValue = chosenPlaces.get(routine.id);
      return sortOrderValue === undefined ? routine : { ...routine, sortOrderValue };
    })
    .sort(compareRoutines);

function place(places: Place[]): void {
  for (const { id, sortOrderValue } of places) chosenPlaces.set(id, sortOrderValue);
  routines.update(inChosenOrder);
}

/** What others have moved meanwhile shows, too. */
function settleOrder(): void {
  if (movesOnTheirWay || !chosenPlaces.size) return;
  chosenPlaces.clear();
  showRecords();
}

/** Gives routines new places. The list shows them at once, and the former ones again if that fails. */
export async function reorderRoutines(places: Place[]): Promise<void> {
  place(places);
  movesOnTheirWay++;
  try {
    await updateRecords('routines', places);
  } catch (error) {
    place(confirmed);
    throw error;
  } finally {
    movesOnTheirWay--;
    setTimeout(settleOrder, newsDelay);
  }
}

/** Lets routines ring by another zone's clock, all of them or none. */
export async function changeTimezone(ids: string[], timezone: string): Promise<void> {
  await updateRecords(
    'routines',
    ids.map((id): Pick<Routine, 'id' | 'timezone'> => ({ id, timezone }))
  );
  // The server's own news of it can come a moment later.
  routines.update((list) => list.map((routine) => (ids.includes(routine.id) ? { ...routine, timezone } : routine)));
}

let latestStart = 0;

/** After this long without an answer, screens go on with what there is. */
const patience = 10_000;

/**
 * A senior's routines, live in `routines`. The list of the last visit stays until the server answers, unless it is
 * another senior's: alarms depend on it.
 */
export function syncRoutines(seniorId: string): () => void {
  const start = ++latestStart;
  if (get(routines).some((routine) => routine.seniorProfileId !== seniorId)) routines.set([]);
  confirmed = get(routines);
  chosenPlaces.clear();
  areRoutinesKnown.set(get(routines).length > 0 || get(routinesOwnerId) === seniorId);
  const timer = setTimeout(() => areRoutinesKnown.set(true), patience);

  /** Undefined until the server answers. */
  let records: Routine[] | undefined;
  /**
   * One that was stored without a time zone is shown by her clock. That is a guess for the screen: the record comes again
   * with the next news, and must not tell where she lives.
   */
  function show(): void {
    if (start !== latestStart || !records) return;
    // Only for such a one: the browser's first answer about its clock takes a slow phone a tenth of a second.
    routines.set(
      inChosenOrder(records.map((one) => (one.timezone ? one : { ...one, timezone: clockOf(seniorId).zone })))
    );
  }
  showRecords = show;
  // Her phone may tell where she is after her routines have come.
  const stopZones = seniorZones.subscribe(() => {
    if (records?.some(({ timezone }) => !timezone)) queueMicrotask(show);
  });

  const stop = listenToList<Routine>(
    {
      query: ({ db, collection, query, where }) =>
        query(collection(db, 'routines'), where('seniorProfileId', '==', seniorId), where('isDeleted', '==', false)),
      normalize: (stored) => normalizeRoutine(stored, get(user)?.uid === seniorId),
      onWriteBackFailed: (error, routineId) =>
        clientError(error, 'syncRoutines.migrateWriteback', undefined, { params: { routineId } })
    },
    (list) => {
      noteZones(seniorId, { routines: list });
      confirmed = records = list;
      if (!movesOnTheirWay) chosenPlaces.clear();
      show();
      routinesOwnerId.set(seniorId);
      areRoutinesKnown.set(true);
    },
    (error) => {
      clientError(error, 'syncRoutines', undefined, { params: { seniorUid: seniorId } });
      routinesOwnerId.set(null);
      routines.set((records = []));
      areRoutinesKnown.set(true);
    }
  );
  return () => {
    stop();
    stopZones();
    clearTimeout(timer);
    // A later listener has taken the list over.
    if (start !== latestStart) return;
    showRecords = () => {};
    routinesOwnerId.set(null);
    // Stopped and started again in a row, also without a network, the list stays.
    queueMicrotask(() => {
      if (start === latestStart) routines.set([]);
    });
  };
}

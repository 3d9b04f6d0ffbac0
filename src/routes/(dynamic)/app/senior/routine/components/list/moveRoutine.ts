import { toast } from 'svelte-sonner';
import { errorReporter } from '#lib/multi/utils/clientError.ts';
import { requireOnline } from '#stores/services/network.ts';
import { reorderRoutines, type Place } from '#stores/routines/routines.ts';

const clientError = errorReporter('(dynamic)/app/senior/routine/components/list/moveRoutine');

/** Two neighbours exchange their places. Where several routines share one, all of them get places of their own. */
function exchangePlaces(routines: Place[], one: number, other: number): Place[] {
  const hasOwnPlaces = new Set(routines.map(({ sortOrderValue }) => sortOrderValue)).size === routines.length;
  const places = routines.map(({ id, sortOrderValue }, index) => ({
    id,
    sortOrderValue: hasOwnPlaces ? sortOrderValue : index
  }));
  const [first, second] = [places[one]!, places[other]!];
  [first.sortOrderValue, second.sortOrderValue] = [second.sortOrderValue, first.sortOrderValue];
  return hasOwnPlaces ? [first, second] : places;
}

/** The list shows the new order by itself, even before the server has it. */
export async function handleMoveRoutine(routines: Place[], from: number, to: number): Promise<void> {
  if (!requireOnline('reorder routine') || !routines[to]) return;
  try {
    await reorderRoutines(exchangePlaces(routines, from, to));
  } catch (error) {
    clientError(error, 'handleMoveRoutine', 'MOVE_ROUTINE', { params: { from, to } });
    toast.error("Couldn't reorder routine. Please try again.");
  }
}

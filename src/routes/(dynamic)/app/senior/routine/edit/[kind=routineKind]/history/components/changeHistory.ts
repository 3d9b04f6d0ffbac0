import { get } from 'svelte/store';
import { toast } from 'svelte-sonner';
import { createToviraDeleteDialog } from '#lib/multi/stores/dialog.ts';
import { errorReporter } from '#lib/multi/utils/clientError.ts';
import { counted } from '#lib/multi/utils/numbers.ts';
import { delay } from '#lib/multi/utils/time.ts';
import { routineSchedules } from '#stores/records/declarations.ts';
import type { Routine } from '#stores/records/types.ts';
import { touchRoutine } from '#stores/routines/corrections.ts';
import { deleteSchedulesForRoutine } from '#stores/routines/routineSchedules.ts';
import { requireOnline } from '#stores/services/network.ts';
import { boldName } from '#ui/texts/formattedText.ts';

/** The backend's answer to a write, such as a new occurrence, takes a moment. */
export const backendPause = () => delay(1000);

const reporterOf = ({ routineTypeCode }: Routine) =>
  errorReporter(`src/routes/tovira/(dynamic)/app/senior/routine/edit/${routineTypeCode}/history/+page`);

async function reset(routine: Routine, seniorId: string, reload: () => Promise<void>): Promise<number> {
  let count: number;
  try {
    count = await deleteSchedulesForRoutine(routine.id, seniorId);
  } catch (error) {
    throw reporterOf(routine)(error, 'handleResetSchedules', 'RESET_SCHEDULES', { params: { id: routine.id } });
  }
  await backendPause();
  await reload();
  return count;
}

/** A routine that is paused or has ended gets no new occurrence. */
function outlookOf({ id }: Routine): string {
  const { inRange, pinnedUpcoming } = get(routineSchedules);
  return [...inRange, ...pinnedUpcoming].some(({ routineId }) => routineId === id) ? ' New schedule created.' : '';
}

export function handleResetSchedules(routine: Routine, seniorId: string, reload: () => Promise<void>): void {
  if (!requireOnline('reset schedules')) return;
  createToviraDeleteDialog({
    title: 'Reset All Schedules',
    description: `Are you sure you want to delete <b>all</b> schedule history for ${boldName(routine.title)}? This action cannot be undone.`,
    deleteDialog: { cancelButtonMessage: 'No, Keep', continueButtonMessage: 'Yes, Delete All' },
    callback: () =>
      void toast.promise(reset(routine, seniorId, reload), {
        loading: 'Resetting schedules...',
        success: (count) => `${counted(count, 'schedule')} deleted.${outlookOf(routine)}`,
        error: "Couldn't reset schedules. Please try again."
      })
  });
}

/** Writes the routine as it is, so that the backend plans it anew. */
export async function saveRoutineForTest(routine: Routine, seniorId: string, reload: () => void): Promise<void> {
  try {
    await touchRoutine(routine.id, seniorId);
  } catch (error) {
    throw reporterOf(routine)(error, 'handleSaveRoutineForTest', 'SAVE_ROUTINE_FOR_TEST');
  }
  await backendPause();
  reload();
}

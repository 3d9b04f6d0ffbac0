import { get } from 'svelte/store';
import { timeUnits } from '#lib/multi/utils/constants.ts';
import { delay } from '#lib/multi/utils/time.ts';
import { routines } from '#stores/records/declarations.ts';
import { fetchRecord, listenToRecord } from '#stores/services/listen.ts';
import type { Routine, RoutineSchedule } from '#stores/records/types.ts';

const longestRead = 3 * timeUnits.SECOND;

export function followSchedule(id: string, onSchedule: (schedule: RoutineSchedule | null) => void): () => void {
  return listenToRecord<RoutineSchedule>({ collection: 'routineSchedules', id }, onSchedule, (error) =>
    console.error('Error loading schedule:', error)
  );
}

/** The routine as it is now; as it was last seen, when the network doesn't answer in time. */
export async function findRoutine(id: string): Promise<Routine | null> {
  const stored = fetchRecord<Routine>({ collection: 'routines', id }).catch(() => null);
  const known = get(routines).find((routine) => routine.id === id) ?? null;
  return (await Promise.race([stored, delay(longestRead)])) || known;
}

import { timeUnits } from '#lib/multi/utils/constants.ts';
import { addDays } from '#stores/records/days.ts';
import { routinesOf } from '#stores/routines/routines.ts';
import { lookAheadDays, ofDays } from '#stores/routines/routineSchedules.ts';
import { listenToList } from '#stores/services/listen.ts';
import { readingsOfDay } from '#stores/vitals/vitalReadings.ts';

/** Long enough for the plan to have taken over. */
const handOver = 3 * timeUnits.SECOND;

/**
 * On a device that knows nothing of a person yet, the plan would wait for the profile, then for the routines, then for
 * the doses. This puts its questions at once, and drops answers and refusals alike: the database gives a second listener
 * to the same question the first one's answer. Returns the stop function.
 */
export function askAheadForPlan(uid: string): () => void {
  const today = new Date();
  const ignore = () => {};
  const stops = [
    routinesOf(uid),
    ofDays('askAheadForPlan', uid, today, today).query,
    ofDays('askAheadForPlan', uid, addDays(today, 1), addDays(today, lookAheadDays)).query,
    readingsOfDay(uid, today).query
  ].map((query) => listenToList({ query }, ignore, ignore));
  const timer = setTimeout(stop, handOver);

  function stop(): void {
    clearTimeout(timer);
    for (const stopListening of stops.splice(0)) stopListening();
  }
  return stop;
}

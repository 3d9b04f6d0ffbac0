import { get } from 'svelte/store';
import { replaceState } from '$app/navigation';
import { page } from '$app/state';
import { enqueueAlert } from '#stores/alerts/alertQueue.ts';
import { isLoggedIn } from '#stores/records/declarations.ts';
import { toMillis } from '#stores/records/times.ts';
import type { RoutineSchedule } from '#stores/records/types.ts';
import { handleRespond } from './answers.ts';
import { followSchedule } from './sources.ts';

/* A press on a notification opens the app with the alert, and perhaps the answer, in its address. */

const isAnswer = (action: string | null) => action === 'taken' || action === 'snoozed' || action === 'skipped';

/**
 * Whoever is or was in the circle knows the ids of what is still to come, and could strike it off with a link. Its state
 * is the backend's word; this device's clock may be wrong.
 */
const hasBegun = ({ status, scheduledTime }: RoutineSchedule) =>
  status === 'active' || (status !== 'upcoming' && toMillis(scheduledTime) <= Date.now());

function removeFromAddress(): void {
  const address = new URL(location.href);
  if (!address.searchParams.has('alertScheduleId')) return;
  address.searchParams.delete('alertScheduleId');
  address.searchParams.delete('alertAction');
  void replaceState(address, page.state);
}

export function takeAlertFromAddress(): void {
  // As the page was opened: a layout may have led elsewhere since.
  const [opening] = performance.getEntriesByType('navigation');
  const parameters = new URL(opening?.name ?? location.href).searchParams;
  const scheduleId = parameters.get('alertScheduleId');
  const action = parameters.get('alertAction');
  removeFromAddress();
  // The id becomes part of a path in the database.
  if (!scheduleId || !/^[\w-]+$/.test(scheduleId) || !get(isLoggedIn)) return;
  const stop = followSchedule(scheduleId, (schedule) => {
    stop();
    if (!schedule || !hasBegun(schedule)) return;
    if (isAnswer(action)) void handleRespond({ scheduleId, answer: action });
    else enqueueAlert(scheduleId, { type: 'routine-alert', scheduleId });
  });
}

import { delay } from '#lib/multi/utils/time.ts';
import { handleRespond } from '#components/alerts/answers.ts';
import type { RoutineSchedule } from '#stores/records/types.ts';
import { requireOnline } from '#stores/services/network.ts';

const answers = {
  taken: { action: 'mark as taken', running: 'Marking as taken...', success: 'Marked as taken!' },
  snoozed: { action: 'remind later', running: 'Snoozing reminder...', success: 'Reminder snoozed.' }
};

export type PlanAnswer = keyof typeof answers;

/** The buttons rest for a moment: after an answer they belong to the next reminder, and a double tap must not reach it. */
const shortestRest = 800;

/** Answers from the plan, one at a time. */
export function createAnswers() {
  let isAnswering = $state(false);

  async function give({ id: scheduleId, routineId }: RoutineSchedule, answer: PlanAnswer): Promise<void> {
    if (isAnswering || !requireOnline(answers[answer].action)) return;
    isAnswering = true;
    const recorded = handleRespond({ scheduleId, routineId, answer, givenOn: 'plan' }, answers[answer]);
    await Promise.all([recorded, delay(shortestRest)]);
    isAnswering = false;
  }

  return {
    give,
    get isAnswering() {
      return isAnswering;
    }
  };
}

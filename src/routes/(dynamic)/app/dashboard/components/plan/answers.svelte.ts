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

/** A press so soon after the card has changed was meant for the dose before. */
const timeToNotice = 1000;

/** Answers from the plan, one at a time. `askedId` gives the occurrence on the card. */
export function createAnswers(askedId: () => string | undefined) {
  let isAnswering = $state(false);
  let hasJustChanged = $state(false);

  const asked = $derived(askedId());
  let former: string | undefined;
  $effect.pre(() => {
    if (!asked) return;
    hasJustChanged = !!former && former !== asked;
    former = asked;
    const timer = setTimeout(() => (hasJustChanged = false), timeToNotice);
    return () => clearTimeout(timer);
  });

  async function give({ id: scheduleId, routineId }: RoutineSchedule, answer: PlanAnswer): Promise<void> {
    if (isAnswering || hasJustChanged || !requireOnline(answers[answer].action)) return;
    isAnswering = true;
    const recorded = handleRespond({ scheduleId, routineId, answer, givenOn: 'plan' }, answers[answer]);
    await Promise.all([recorded, delay(shortestRest)]);
    isAnswering = false;
  }

  return {
    give,
    get isAnswering() {
      return isAnswering;
    },
    get hasJustChanged() {
      return hasJustChanged;
    }
  };
}

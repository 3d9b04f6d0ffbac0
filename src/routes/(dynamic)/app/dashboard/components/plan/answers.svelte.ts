import { errorReporter } from '#lib/multi/utils/clientError.ts';
import { delay } from '#lib/multi/utils/time.ts';
import type { AnswerOutcome } from '#stores/alerts/alertResponses.ts';
import { requireOnline } from '#stores/services/network.ts';
import { answerInPlan, type PlanAnswer } from '#stores/alerts/planAnswers.ts';
import type { RoutineSchedule } from '#stores/records/types.ts';

const clientError = errorReporter('(dynamic)/app/dashboard/answers');

const answers = {
  taken: {
    action: 'mark as taken',
    running: 'Marking as taken...',
    success: 'Marked as taken!',
    failure: "Couldn't mark as taken. Try again.",
    shown: { status: 'executed', userAction: 'taken' }
  },
  snoozed: {
    action: 'remind later',
    running: 'Snoozing reminder...',
    success: 'Reminder snoozed.',
    failure: "Couldn't snooze. Try again.",
    shown: { status: 'snoozed' }
  }
} satisfies Record<PlanAnswer, { shown: Partial<RoutineSchedule>; [text: string]: unknown }>;

/** The buttons rest for a moment: after an answer they belong to the next reminder, and a double tap must not reach it. */
const shortestRest = 800;

/** An answer that came too late gives way to what was recorded before it. */
function getRecorded(outcome: AnswerOutcome): Partial<RoutineSchedule> | undefined {
  if (outcome.result === 'written') return undefined;
  if (outcome.result !== 'late') return {};
  const { status, userAction } = outcome.schedule;
  return { status, userAction };
}

interface Given {
  /** Tells the record that was answered from the one that comes of it. */
  version: RoutineSchedule['updatedAt'];
  isOnItsWay: boolean;
  shown: Partial<RoutineSchedule>;
}

/** Answers from the plan. Each one shows at once, until the record itself shows it or the answer didn't count. */
export function createAnswers() {
  let isAnswering = $state(false);
  let given = $state.raw<Partial<Record<string, Given>>>({});

  const note = (id: string, answer?: Given) => (given = { ...given, [id]: answer });

  /** The record with the answer laid over it. A record that changed since has taken the answer in. */
  function withAnswer(record: RoutineSchedule): RoutineSchedule {
    const answer = given[record.id];
    return answer && (answer.isOnItsWay || answer.version === record.updatedAt)
      ? { ...record, ...answer.shown }
      : record;
  }

  async function write({ id, updatedAt: version }: RoutineSchedule, answer: PlanAnswer): Promise<void> {
    const { running, success, failure, shown } = answers[answer];
    note(id, { version, shown, isOnItsWay: true });
    const { toast } = await import('svelte-sonner');
    const toastId = toast.loading(running);
    try {
      const { tellOutcome } = await import('#components/alerts/answers.ts');
      const outcome = await answerInPlan(id, answer);
      note(id, { version, shown: getRecorded(outcome) ?? shown, isOnItsWay: false });
      tellOutcome(outcome, success, toastId);
    } catch (error) {
      clientError(error, 'write', 'ANSWER_IN_PLAN', { params: { id, answer } });
      note(id);
      toast.error(failure, { id: toastId });
    }
  }

  async function give(record: RoutineSchedule, answer: PlanAnswer): Promise<void> {
    if (isAnswering || !requireOnline(answers[answer].action)) return;
    isAnswering = true;
    await Promise.all([write(record, answer), delay(shortestRest)]);
    isAnswering = false;
  }

  return {
    withAnswer,
    give,
    get isAnswering() {
      return isAnswering;
    }
  };
}

import { get } from 'svelte/store';
import { toast } from 'svelte-sonner';
import { writeAnswer, type AnswerOutcome } from '#stores/alerts/alertResponses.ts';
import { completeMilestone, logAnalyticsEvent } from '#stores/services/analytics.ts';
import { currentDeviceId, profile } from '#stores/records/declarations.ts';
import { queueOfflineResponse } from '#stores/alerts/offlineResponseQueue.ts';
import type { OfflineResponse, RoutineSchedule } from '#stores/records/types.ts';

/* Records an answer and tells its person what really became of it. */

/** "later" answers a note, "snoozed" everything else. */
export type Answer = 'taken' | 'snoozed' | 'skipped' | 'later';

interface GivenAnswer {
  scheduleId: string;
  routineId?: string;
  answer: Answer;
  /** Whether a snooze counts towards the limit. */
  isCounted?: boolean;
}

const responseToastTexts = {
  taken: { running: 'Recording response...', success: 'Marked as taken!' },
  snoozed: { running: 'Snoozing reminder...', success: 'Snoozed!' },
  skipped: { running: 'Recording response...', success: 'Skipped!' }
};

const lateTexts: Partial<Record<string, string>> = {
  taken: 'Already marked as taken.',
  skipped: 'Already skipped.'
};

function celebrate(schedule: RoutineSchedule, action: Answer): void {
  void logAnalyticsEvent('action_on_alarm', { action });
  for (const id of new Set([schedule.seniorProfileId, get(profile)?.id])) void completeMilestone('OK_CONF', id);
}

/** Writes the answer, or keeps it on the device until it can be written. Never fails. */
async function record({
  scheduleId,
  routineId = '',
  answer,
  isCounted
}: GivenAnswer): Promise<AnswerOutcome | { result: 'kept' }> {
  const response: OfflineResponse = {
    routineId,
    scheduleId,
    userAction: answer === 'snoozed' ? 'taken' : answer,
    status: answer === 'snoozed' ? 'snoozed' : null,
    deviceId: get(currentDeviceId),
    respondedAt: Date.now()
  };
  try {
    // Without a network the database would try for several seconds.
    if (!navigator.onLine) throw new Error('No network.');
    const outcome = await writeAnswer(scheduleId, { ...response, isCounted });
    if (outcome.result === 'written') celebrate(outcome.schedule, answer);
    return outcome;
  } catch (error) {
    console.warn('[_root_/components/alerts/answers] Kept for later:', error);
    queueOfflineResponse(response);
    return { result: 'kept' };
  }
}

/** Says what became of an answer, in place of the toast with that id. */
export function tellOutcome(outcome: Awaited<ReturnType<typeof record>>, success: string, id?: string | number): void {
  switch (outcome.result) {
    case 'written':
      return void (success && toast.success(success, { id }));
    case 'late':
      return void toast.info(lateTexts[outcome.schedule.userAction] ?? 'This reminder is already over.', { id });
    case 'limit':
      return void toast.warning('Maximum 10 snoozes reached.', { id });
    case 'missing':
      return void toast.info('This reminder no longer exists.', { id });
    case 'kept':
      return void toast.info('Response saved — will sync when online.', { id });
  }
}

/** Answers a reminder. */
export async function handleRespond(given: GivenAnswer & { answer: keyof typeof responseToastTexts }): Promise<void> {
  const { running, success } = responseToastTexts[given.answer];
  const id = toast.loading(running);
  tellOutcome(await record(given), success, id);
}

/** Answers a note. Its sender hears of it; the person only when it didn't work. */
export async function dismissNote(scheduleId: string, answer: 'taken' | 'later' | 'skipped'): Promise<void> {
  tellOutcome(await record({ scheduleId, answer }), '');
}

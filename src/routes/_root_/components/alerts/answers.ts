import { get } from 'svelte/store';
import { toast } from 'svelte-sonner';
import { tellOutcome } from '#stores/alerts/answerMessages.ts';
import { giveAnswer } from '#stores/alerts/offlineResponseQueue.ts';
import { currentDeviceId } from '#stores/records/declarations.ts';
import type { OfflineResponse } from '#stores/records/types.ts';

/* Records an answer and tells its person what really became of it. */

/** "later" answers a note, "snoozed" everything else. */
type Answer = 'taken' | 'snoozed' | 'skipped' | 'later';

interface GivenAnswer extends Pick<OfflineResponse, 'givenOn' | 'isFromAddress'> {
  scheduleId: string;
  routineId?: string;
  answer: Answer;
}

const responseToastTexts = {
  taken: { running: 'Recording response...', success: 'Marked as taken!' },
  snoozed: { running: 'Snoozing reminder...', success: 'Snoozed!' },
  skipped: { running: 'Recording response...', success: 'Skipped!' }
};

const record = ({ answer, routineId = '', ...given }: GivenAnswer) =>
  giveAnswer({
    ...given,
    routineId,
    userAction: answer === 'snoozed' ? 'taken' : answer,
    status: answer === 'snoozed' ? 'snoozed' : null,
    deviceId: get(currentDeviceId),
    respondedAt: Date.now()
  });

/** Answers a reminder. Ends within seconds on any line, and never fails. */
export async function handleRespond(
  given: GivenAnswer & { answer: keyof typeof responseToastTexts },
  { running, success } = responseToastTexts[given.answer]
): Promise<void> {
  const id = toast.loading(running);
  tellOutcome(await record(given), success, id);
}

/** Answers a note. Its sender hears of it; the person only when it didn't work. */
export async function dismissNote(scheduleId: string, answer: 'taken' | 'later' | 'skipped'): Promise<void> {
  tellOutcome(await record({ scheduleId, answer, givenOn: 'card' }), '');
}

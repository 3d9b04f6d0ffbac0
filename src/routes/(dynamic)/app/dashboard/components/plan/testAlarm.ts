import { errorReporter } from '#lib/multi/utils/clientError.ts';
import { callCloudFunction } from '#stores/services/backend.ts';
import { requireOnline } from '#stores/services/network.ts';

const clientError = errorReporter('(dynamic)/app/dashboard/testAlarm');

let isRunning = false;

/** Hidden behind a long press on a reminder's icon: lets the routine ring in a minute, to try the devices out. */
export async function handleTestTrigger(routineId: string): Promise<void> {
  if (isRunning || !requireOnline('test trigger')) return;
  isRunning = true;
  const { toast } = await import('svelte-sonner');
  const id = toast.loading('Scheduling test trigger in 1 minute...');
  try {
    const reply = await callCloudFunction<{ fireAt: string; scheduleId?: string }>('testTriggerSchedule', {
      routineId
    });
    if (!reply?.scheduleId) throw new Error('The backend made no test occurrence.');
    const seconds = Math.round((new Date(reply.fireAt).getTime() - Date.now()) / 1000);
    toast.info(`Alert will fire in ~${seconds}s. Schedule: ${reply.scheduleId.slice(0, 12)}...`);
    toast.success('Test schedule created!', { id });
  } catch (error) {
    clientError(error, 'handleTestTrigger', 'TEST_TRIGGER_SCHEDULE', { params: { routineId } });
    toast.error("Couldn't create test schedule. Try again.", { id });
  }
  isRunning = false;
}

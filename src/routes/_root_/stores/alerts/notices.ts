import { errorReporter } from '#lib/multi/utils/clientError.ts';
import { callCloudFunction } from '../services/backend.ts';

const clientError = errorReporter('_root_/stores/notices');

/** A short note that rings on somebody's devices; without a direction it goes from a caregiver to the senior. */
export interface Notice {
  seniorProfileId: string;
  noteText: string;
  direction?: 'senior-to-caregiver';
  profileLinkId?: string;
  isEmergency?: boolean;
}

/** Answers on how many devices it rings. */
export async function triggerNoteAlert(notice: Notice): Promise<number> {
  try {
    const answer = await callCloudFunction<{ deviceCount: number }>('triggerNoteAlert', notice);
    if (!answer) throw new Error('The backend is not set up.');
    return answer.deviceCount;
  } catch (error) {
    const { seniorProfileId, profileLinkId } = notice;
    throw clientError(error, 'triggerNoteAlert', 'TRIGGER_NOTE_ALERT', { params: { seniorProfileId, profileLinkId } });
  }
}

import { get } from 'svelte/store';
import { logActivityEvent } from '#stores/activity/activityEvents.ts';
import { activeSeniorProfileId, profile, subjectId } from '#stores/records/declarations.ts';
import type { VitalType } from '#stores/records/types.ts';
import type { Draft } from '#stores/services/writes.ts';
import { addVitalReading } from '#stores/vitals/vitalReadings.ts';
import { describeForFeed, newFields, type ReadingValues } from './readingValues.ts';

/** Stores a reading of the person on screen, and tells the feed. */
export async function recordReading(
  type: VitalType,
  values: ReadingValues,
  savedAt: Date,
  draft: Draft
): Promise<void> {
  const seniorId = get(subjectId);
  const actorId = get(profile)!.id;
  const role = get(activeSeniorProfileId) ? 'caregiver' : 'senior';
  const fields = newFields(type, values, savedAt);
  await addVitalReading(
    {
      ...fields,
      type,
      seniorProfileId: seniorId,
      recordedByRole: role,
      recordedByProfileId: actorId,
      isDeleted: false,
      status: 'N',
      note: ''
    },
    draft
  );
  void logActivityEvent({
    ...describeForFeed(type, fields),
    seniorId,
    type: 'vital_recorded',
    category: 'vitals',
    emoji: '📊',
    title: '',
    actorId,
    actorType: role,
    actorName: role === 'caregiver' ? 'Caregiver' : 'Senior'
  });
}

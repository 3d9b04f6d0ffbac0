import { get } from 'svelte/store';
import { errorReporter } from '#lib/multi/utils/clientError.ts';
import { clockOf } from '#stores/records/clocks.ts';
import { completeMilestone, logAnalyticsEvent } from '#stores/services/analytics.ts';
import { activeSeniorProfileId, profile, routines, user } from '#stores/records/declarations.ts';
import { normalizeRoutine } from '#stores/records/normalizers.ts';
import { toMillis } from '#stores/records/times.ts';
import type { Routine, RoutineTypeCode, Time } from '#stores/records/types.ts';
import { addRecord, updateRecordIf, type Draft } from '#stores/services/writes.ts';
import { routineForms } from './routineForms.ts';
import { toSchedule, trimTexts, type RoutineValues } from './routineValues.ts';

/*
 * From a form to its record. Each write makes the backend plan the routine's alarms anew, so nothing is written that the
 * user didn't ask for.
 */

const clientError = errorReporter('src/routes/tovira/(dynamic)/app/senior/routine');
const pageOf = (kind: RoutineTypeCode, page: string) =>
  `src/routes/tovira/(dynamic)/app/senior/routine/${page.replace('*', kind)}/+page`;

function toFields(kind: RoutineTypeCode, values: RoutineValues) {
  return {
    isActive: values.isActive,
    ...toSchedule(values),
    ...routineForms[kind].toRecord(trimTexts(values))
  };
}

export async function createRoutine(
  seniorProfileId: string,
  kind: RoutineTypeCode,
  values: RoutineValues,
  draft: Draft
): Promise<void> {
  const identity = get(user);
  if (!identity) throw new Error('You need to be logged in to save.');
  const places = get(routines).map(({ sortOrderValue }) => sortOrderValue);
  const routine: Omit<Routine, 'id' | 'createdAt' | 'updatedAt'> = {
    isDeleted: false,
    status: 'N',
    seniorProfileId,
    createdByRole: get(profile)?.isSenior ? 'senior' : 'caregiver',
    createdByProfileId: identity.uid,
    routineTypeCode: kind,
    reminderIcon: 'reminder-icon-one',
    timezone: clockOf(seniorProfileId).zone,
    // The newest one comes first.
    sortOrderValue: places.length ? Math.min(...places) - 1 : 0,
    photos: [],
    meds: [],
    vitals: [],
    ...toFields(kind, values),
    ...routineForms[kind].fixedFields
  };
  try {
    await addRecord('routines', routine, draft);
  } catch (error) {
    clientError(error, 'handleSave', 'SAVE_ROUTINE', { filePath: pageOf(kind, 'add/*') });
    throw error;
  }
  void logAnalyticsEvent('add_routine');
  for (const member of new Set([seniorProfileId, get(profile)?.id])) void completeMilestone('ROUT', member);
}

const isTime = (value: object): value is Exclude<Time, string> => value instanceof Date || 'seconds' in value;

/** Whether two stored values say the same, whatever way their times came. Entries of lists may get new ids at each save. */
function isSame(one: unknown, other: unknown): boolean {
  if (typeof one !== 'object' || typeof other !== 'object' || !one || !other) return (one ?? null) === (other ?? null);
  if (isTime(one) && isTime(other)) return toMillis(one) === toMillis(other);
  const fields = new Set([...Object.keys(one), ...Object.keys(other)]) as Set<never>;
  return [...fields].every((field) => field === 'id' || isSame(one[field], other[field]));
}

/**
 * Writes what the form says over the routine as the form was filled from it, and gives the routine as it is then. What
 * somebody else changed meanwhile is never overwritten.
 */
export async function updateRoutine(kind: RoutineTypeCode, known: Routine, values: RoutineValues): Promise<Routine> {
  const uid = get(user)?.uid;
  const seniorId = get(activeSeniorProfileId);
  const fields: Partial<Routine> = toFields(kind, values);
  for (const name of Object.keys(routineForms[kind].fixedFields ?? {})) delete fields[name as keyof Routine];
  const names = Object.keys(fields) as (keyof Routine)[];

  let isStored = false;

  function isUnchanged(stored: Partial<Routine> | undefined): boolean {
    if (!stored || stored.isDeleted) return false;
    const { data } = normalizeRoutine(stored);
    // A second try after a broken connection finds what the first one wrote. Writing it again would end a snoozed dose.
    isStored = names.every((name) => isSame(data[name], fields[name]));
    // An hour that was chosen by one clock means nothing by another.
    if (isStored || (stored.timezone || known.timezone) !== known.timezone) return false;
    return names.every((name) => isSame(data[name], known[name]) || isSame(data[name], fields[name]));
  }

  const changes: Partial<Routine> = { ...fields, updatedBy: seniorId || uid || '' };
  let isWritten: boolean;
  try {
    isWritten = await updateRecordIf('routines', known.id, isUnchanged, changes);
  } catch (error) {
    clientError(error, 'handleSave', 'UPDATE_ROUTINE', { filePath: pageOf(kind, 'edit/*/edit') });
    throw error;
  }
  if (!isWritten && !isStored) throw new Error('This routine was changed on another device. Please open it again.');
  return { ...known, ...changes };
}

import { formatTimeOfDay, frequencyText } from '#routines/schedule.ts';
import { measurementLabels } from '#stores/vitals/vitalKinds.ts';
import type { RoutineForm } from '../form/routineForm.ts';
import { readExactSchedule } from '../form/routineValues.ts';

export const scheduledRoutineForm: RoutineForm = {
  heading: ['One alert,', 'everything in it.'],
  introduction: 'Group actions together — pills, measurements, or anything else. One reminder covers it all.',
  hint: {
    iconClass: 'icon-list-checks-duotone',
    title: 'Simple or detailed — your choice.',
    text: 'Add just a title and message, or optionally include a pill list and measurements for a more complete routine.'
  },
  noun: 'routine',
  messages: {
    saving: 'Saving routine...',
    saved: 'Routine saved!',
    failed: "Couldn't save routine. Please try again."
  },

  read: (routine) => ({
    ...readExactSchedule(routine),
    time: routine.time,
    title: routine.title,
    meds: routine.meds,
    vitalTypes: routine.vitals.map(({ type }) => type),
    customMeasurement: routine.customMeasurement ?? '',
    reminderIcon: routine.reminderIcon
  }),

  toRecord: ({ title, details, isReadRemindersAloud, meds, vitalTypes, customMeasurement, reminderIcon }) => ({
    title,
    details,
    isReadRemindersAloud,
    meds: meds.map(({ id, name, type, dose, amount }) => ({ id, name, type, dose: dose || '', amount: amount || '' })),
    vitals: vitalTypes.map((type) => ({ id: crypto.randomUUID(), type })),
    customMeasurement,
    reminderIcon: reminderIcon || 'reminder-icon-one'
  }),

  cardHead: (values, routine) => ({
    title: values.title,
    time: values.frequencyType === 'every-x-hours' ? '' : formatTimeOfDay(values.time || routine.time),
    frequency: frequencyText('row', values)
  }),

  preview(values) {
    const actions = [
      values.meds.map(({ name }) => name).join(', '),
      values.vitalTypes.map((type) => measurementLabels[type] ?? type).join(', '),
      values.customMeasurement
    ].filter(Boolean);
    const subject = actions.join(' · ') || values.title || values.details;
    return subject && `${subject} · ${values.time || '08:00'} · ${frequencyText('pillPreview', values)}`;
  },
  emptyPreview: {
    title: 'Enter a title and time to see a summary.',
    example: 'Amlodipine 1 tab, Metformin 2 tab, Vitamin D 1 cap, Omega-3 2 cap · 08:00 · Daily'
  }
};

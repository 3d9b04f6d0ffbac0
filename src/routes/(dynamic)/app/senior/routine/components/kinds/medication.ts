import { medicationsText } from '#routines/medications.ts';
import { frequencyText } from '#routines/schedule.ts';
import type { RoutineForm } from '../form/routineForm.ts';

export const medicationForm: RoutineForm = {
  heading: ['Never miss', 'a dose.'],
  introduction: 'Add one or more medications to this reminder. Tovira sends an alert at the right time — every day.',
  hint: {
    emoji: '💊',
    iconClass: 'icon-pill-duotone',
    title: 'One reminder, multiple pills.',
    text: 'Add all medications taken at the same time and Tovira will list them together in a single alert.'
  },
  noun: 'medication',
  messages: {
    saving: 'Saving medication...',
    saved: 'Medication reminder saved!',
    failed: "Couldn't save. Please try again."
  },

  read: ({ meds, timesPerDay }) => ({ meds, timesPerDay: timesPerDay || 1 }),

  toRecord: ({ meds, timesPerDay }) => ({
    title: meds.map(({ name }) => name).join(', ') || 'Medication',
    details: '',
    isReadRemindersAloud: false,
    meds,
    timesPerDay
  }),

  preview: (values) =>
    values.meds.length
      ? `${medicationsText(values.meds)} · ${values.time || '08:00'} · ${frequencyText('summary', values)}`
      : 'Add medications to see preview'
};

import type { RoutineTypeCode } from '#stores/records/types.ts';

interface RoutineKind {
  code: RoutineTypeCode;
  iconClass: string;
  title: string;
  /** May hold marks. */
  description: string;
  badge?: string;
}

/** What a routine can be, in the order in which it is offered. */
export const routineKinds: RoutineKind[] = [
  {
    code: 'scheduled-routine',
    iconClass: 'tovira-icon-scheduled-routine',
    title: 'Scheduled Routine',
    description: 'A group of actions together, like your morning pills and blood pressure check.',
    badge: 'Simplest Option'
  },
  {
    code: 'medication',
    iconClass: 'tovira-icon-medication',
    title: 'Medication',
    description: 'Set a reminder for a single pill, vitamin, or syrup.'
  },
  {
    code: 'health-measurement',
    iconClass: 'tovira-icon-health-measurement',
    title: 'Health Measurement',
    description: 'Log a specific reading, such as blood sugar or weight.'
  },
  {
    code: 'daily-habit',
    iconClass: 'tovira-icon-daily-habit',
    title: 'Daily habit',
    description: 'Custom reminders for hydration, movement, or any daily goal.'
  },
  {
    code: 'safety-check-in',
    iconClass: 'tovira-icon-safety-check-in',
    title: 'Safety check-in',
    description:
      'An automated "Are you okay?" message. <b>If there is no response, your caregiver receives an alert.</b>'
  },
  {
    code: 'doctor-appointment',
    iconClass: 'tovira-icon-doctor-appointment',
    title: 'Doctor Appointment',
    description: 'Keep track of your upcoming visits to the doctor or clinic.'
  }
];

export const findRoutineKind = (code: string) => routineKinds.find((kind) => kind.code === code);

/** A kind that a newer version of the app added looks like a scheduled routine. */
export const routineIcon = (code: string): string =>
  findRoutineKind(code)?.iconClass ?? 'tovira-icon-scheduled-routine';

import { isDateTimeInPast } from '#routines/schedule.ts';
import { specialtyLabel } from '#routines/specialties.ts';
import { dateStringToTimestamp } from '#ui/pickers/dateValues.ts';
import type { RoutineForm } from '../form/routineForm.ts';
import { pastWarning, type RoutineValues } from '../form/routineValues.ts';
import { appointmentReminderTemplates } from './appointments.ts';

const titleOf = ({ doctorName, specialty }: RoutineValues) =>
  specialty ? `${doctorName} (${specialtyLabel(specialty)})` : doctorName;

export const doctorAppointmentForm: RoutineForm = {
  heading: ['Never miss', 'a doctor visit.'],
  introduction:
    'Save your appointment once. Tovira reminds you automatically — more frequently as the date approaches.',
  isPreviewTitleInCapitals: true,
  hint: {
    emoji: '🧠',
    iconClass: 'icon-brain-duotone',
    title: 'No manual setup.',
    text: 'Once you enter the date, Tovira picks the right reminder schedule and always respects your quiet hours.'
  },
  noun: 'appointment',
  messages: {
    saving: 'Saving appointment...',
    saved: 'Doctor appointment saved!',
    failed: "Couldn't save appointment. Please try again."
  },

  fixedFields: {
    frequencyType: 'one-time-only',
    selectedDays: [],
    specificDates: [],
    intervalValue: null,
    endDate: null,
    isReadRemindersAloud: false
  },

  read: (routine) => ({
    doctorName: routine.appointmentDoctor || routine.title,
    specialty: routine.appointmentSpecialty || '',
    appointmentDate: routine.appointmentDate || '',
    appointmentTime: routine.appointmentTime || routine.time,
    location: routine.appointmentLocation || '',
    reminderTemplate: routine.appointmentReminderTemplate || 'standard',
    quietFrom: routine.appointmentQuietFrom || '08:00',
    quietUntil: routine.appointmentQuietUntil || '21:00',
    needsTransport: !!routine.appointmentNeedsTransport,
    fastingRequired: !!routine.appointmentFastingRequired,
    bringTestResults: !!routine.appointmentBringTestResults,
    notes: routine.appointmentNotes || routine.details
  }),

  // Date and time share one message; a blank only marks a picker.
  findProblems(values, check) {
    const { appointmentDate, appointmentTime, ...others } = check(values);
    const dateTime = appointmentDate ?? appointmentTime;
    if (!dateTime) return others;
    return { ...others, dateTime, appointmentDate: appointmentDate && ' ', appointmentTime: appointmentTime && ' ' };
  },
  sharedProblems: { appointmentDate: 'dateTime', appointmentTime: 'dateTime' },

  findWarning: ({ appointmentDate, appointmentTime }, clock) =>
    appointmentDate && isDateTimeInPast(appointmentDate, appointmentTime, clock) ? pastWarning : '',

  toRecord: (values) => ({
    title: titleOf(values),
    details: values.notes,
    isReadRemindersAloud: false,
    // The moment is kept twice: alarms read these two, lists and dashboards the appointment's own.
    time: values.appointmentTime,
    specificDate: dateStringToTimestamp(values.appointmentDate),
    appointmentDate: values.appointmentDate,
    appointmentTime: values.appointmentTime,
    appointmentDoctor: values.doctorName,
    appointmentSpecialty: values.specialty,
    appointmentLocation: values.location,
    appointmentReminderTemplate: values.reminderTemplate,
    appointmentQuietFrom: values.quietFrom,
    appointmentQuietUntil: values.quietUntil,
    appointmentNeedsTransport: values.needsTransport,
    appointmentFastingRequired: values.fastingRequired,
    appointmentBringTestResults: values.bringTestResults,
    appointmentNotes: values.notes || null
  }),

  cardHead: (values) => ({ title: values.doctorName && titleOf(values) }),

  preview({ doctorName, appointmentDate, appointmentTime, location, reminderTemplate }) {
    if (!doctorName || !appointmentDate) return 'Fill in the doctor and date above to see a summary.';
    const moment = appointmentTime ? `${appointmentDate} at ${appointmentTime}` : appointmentDate;
    const template = appointmentReminderTemplates.find(({ value }) => value === reminderTemplate);
    const reminders = `${template?.label ?? reminderTemplate} reminders`;
    return [doctorName, moment, location, reminders].filter(Boolean).join(' · ');
  }
};

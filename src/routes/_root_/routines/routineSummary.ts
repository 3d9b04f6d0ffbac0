import type { Routine, RoutineTypeCode } from '#stores/records/types.ts';
import { measurementLabels } from '#stores/vitals/vitalKinds.ts';
import { checkInSpanText } from './checkIns.ts';
import { findHabit } from './habits.ts';
import { medicationsText } from './medications.ts';
import { formatMinutes, formatTimeOfDay, frequencyText } from './schedule.ts';

type Labels = Partial<Record<string, string>>;

const label = (labels: Labels, value: string | undefined) => value && (labels[value] ?? value);
const timeOf = ({ time }: Routine) => time || '08:00';

/** The hour of a routine, or the span of a check-in. */
export function getRoutineTimeText(routine: Routine): string {
  const span = routine.routineTypeCode === 'safety-check-in' && checkInSpanText(routine.checkInWindow);
  return span || formatTimeOfDay(timeOf(routine));
}

type Parts = (string | undefined)[];

const when = (routine: Routine): Parts => [timeOf(routine), frequencyText('summary', routine)];
const words = ({ details, title }: Routine) => details || title;

const summaries: Record<RoutineTypeCode, (routine: Routine) => Parts> = {
  medication: (routine) => (routine.meds.length ? [medicationsText(routine.meds), ...when(routine)] : [words(routine)]),

  'daily-habit': (routine) => [
    findHabit(routine.habitCategory)?.summaryLabel || routine.habitCategory || routine.title,
    `"${words(routine)}"`,
    ...when(routine)
  ],

  'health-measurement': (routine) => [
    `${label(measurementLabels, routine.measurementType) || 'Health Measurement'} reminder`,
    ...when(routine)
  ],

  'safety-check-in': (routine) => [
    `"${routine.checkInMessage || routine.details || 'Check-in'}"`,
    getRoutineTimeText(routine),
    `retry ${formatMinutes(routine.checkInRetryMinMin ?? 30)}–${formatMinutes(routine.checkInRetryMinMax ?? 360)} randomly`,
    `notify after ${routine.checkInMaxRetries ?? 5} attempts`
  ],

  'scheduled-routine'(routine) {
    const actions = [
      medicationsText(routine.meds),
      routine.vitals.map(({ type }) => label(measurementLabels, type)).join(', '),
      routine.customMeasurement
    ];
    return [...(actions.some(Boolean) ? actions : [routine.details]), ...when(routine)];
  },

  'doctor-appointment': (routine) => [
    routine.appointmentDoctor || routine.title,
    `${routine.appointmentDate ?? ''} at ${routine.appointmentTime || timeOf(routine)}`,
    routine.appointmentLocation,
    // "far-away" is shown as "Far Away".
    routine.appointmentReminderTemplate &&
      `${routine.appointmentReminderTemplate.replace('-', ' ').replace(/\b\w/g, (letter) => letter.toUpperCase())} reminders`
  ]
};

/** What a routine is about, in one line: "Metformin 2 tablet, 500 mg · 08:00 · Daily". */
export function getRoutineSummary(routine: Routine): string {
  const parts = summaries[routine.routineTypeCode]?.(routine) ?? [words(routine)];
  return parts.filter(Boolean).join(' · ');
}

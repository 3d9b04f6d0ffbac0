import { dateText } from '#lib/multi/utils/days.ts';
import { isDateBeforeToday, isDateTimeInPast, isFrequencyType } from '#routines/schedule.ts';
import { clockIn, subjectClock, type Clock } from '#stores/records/clocks.ts';
import type { Routine } from '#stores/records/types.ts';
import {
  dateStringsToTimestamps,
  dateStringToTimestamp,
  timestampToDateString,
  WEEKDAY_LONG_TO_SHORT,
  WEEKDAY_SHORT_CODES,
  WEEKDAY_SHORT_TO_LONG,
  type WeekdayShortCode
} from '#ui/pickers/dateValues.ts';

/**
 * What the form of a routine holds, whatever its kind; each kind uses what it needs. Texts are as typed, dates and times
 * as the pickers have them. The names are those under which the rules report problems.
 */
export interface RoutineValues {
  isActive: boolean;

  time: string;
  frequencyType: string;
  selectedDays: WeekdayShortCode[];
  specificDate: string;
  specificDates: string[];
  intervalValue: number;
  hasEndDate: boolean;
  endDate: string;

  details: string;
  isReadRemindersAloud: boolean;

  habitCategory: string;
  customHabitName: string;

  meds: Routine['meds'];
  timesPerDay: number;

  title: string;
  reminderIcon: string;
  vitalTypes: string[];
  customMeasurement: string;

  measurementType: string;
  hasLimits: boolean;
  lowLimit: string;
  highLimit: string;

  checkInWindow: string;
  retryMinMin: number;
  retryMinMax: number;
  maxRetries: number;
  checkInMessage: string;
  alertMood: string;
  deliveryType: string;

  doctorName: string;
  specialty: string;
  appointmentDate: string;
  appointmentTime: string;
  location: string;
  reminderTemplate: string;
  quietFrom: string;
  quietUntil: string;
  needsTransport: boolean;
  fastingRequired: boolean;
  bringTestResults: boolean;
  notes: string;
}

export const newValues = (clock = subjectClock()): RoutineValues => ({
  isActive: true,

  time: clock.now,
  frequencyType: 'every-day',
  selectedDays: [...WEEKDAY_SHORT_CODES],
  specificDate: dateText(clock.today),
  specificDates: [],
  intervalValue: 1,
  hasEndDate: false,
  endDate: '',

  details: '',
  isReadRemindersAloud: false,

  habitCategory: 'hydration',
  customHabitName: '',

  meds: [],
  timesPerDay: 1,

  title: '',
  reminderIcon: '',
  vitalTypes: [],
  customMeasurement: '',

  measurementType: '',
  hasLimits: true,
  lowLimit: '',
  highLimit: '',

  checkInWindow: 'morning',
  retryMinMin: 30,
  retryMinMax: 360,
  maxRetries: 5,
  checkInMessage: '',
  alertMood: 'standard-balanced',
  deliveryType: 'standard',

  doctorName: '',
  specialty: '',
  appointmentDate: '',
  appointmentTime: '',
  location: '',
  reminderTemplate: 'standard',
  quietFrom: '08:00',
  quietUntil: '21:00',
  needsTransport: false,
  fastingRequired: false,
  bringTestResults: false,
  notes: ''
});

const readDays = ({ selectedDays }: Routine) =>
  selectedDays.map((day) => WEEKDAY_LONG_TO_SHORT[day as keyof typeof WEEKDAY_LONG_TO_SHORT]).filter(Boolean);

/** The form of a stored routine, but for what only its kind has. */
export function readValues(routine: Routine): RoutineValues {
  const days = readDays(routine);
  return {
    ...newValues(clockIn(routine.timezone)),
    isActive: routine.isActive,
    time: routine.time || '08:00',
    frequencyType: isFrequencyType(routine.frequencyType) ? routine.frequencyType : 'every-day',
    ...(routine.frequencyType === 'select-days' && days.length && { selectedDays: days }),
    ...(routine.frequencyType === 'one-time-only' &&
      routine.specificDate && { specificDate: timestampToDateString(routine.specificDate) }),
    specificDates: routine.specificDates.map(timestampToDateString),
    intervalValue: routine.intervalValue ?? 1,
    hasEndDate: !!routine.endDate,
    endDate: routine.endDate ? timestampToDateString(routine.endDate) : '',
    details: routine.details,
    isReadRemindersAloud: routine.isReadRemindersAloud
  };
}

/** For kinds that guess no frequency and no days: where the stored ones make no sense, the user has to choose. */
export const readExactSchedule = (routine: Routine): Partial<RoutineValues> => ({
  frequencyType: routine.frequencyType || 'every-day',
  ...(routine.frequencyType === 'select-days' && { selectedDays: readDays(routine) }),
  ...(routine.frequencyType !== 'specific-dates' && { specificDates: [] }),
  intervalValue: routine.intervalValue || 1
});

/** Whether a routine of this frequency may have a last day. The others have days of their own. */
export const canEnd = (frequencyType: string): boolean => !['specific-dates', 'one-time-only'].includes(frequencyType);

/** The schedule as a record keeps it: only what belongs to the chosen frequency, nothing left over from another. */
export function toSchedule(values: RoutineValues) {
  const { frequencyType } = values;
  const isOneOf = (...types: string[]) => types.includes(frequencyType);
  return {
    time: values.time,
    frequencyType,
    selectedDays: isOneOf('select-days') ? values.selectedDays.map((day) => WEEKDAY_SHORT_TO_LONG[day]) : [],
    specificDate: isOneOf('one-time-only') ? dateStringToTimestamp(values.specificDate) : null,
    specificDates: isOneOf('specific-dates') ? dateStringsToTimestamps(values.specificDates) : [],
    intervalValue: isOneOf('every-x-days', 'every-x-hours') ? values.intervalValue : null,
    endDate: canEnd(frequencyType) && values.hasEndDate ? dateStringToTimestamp(values.endDate) : null
  } satisfies Partial<Routine>;
}

export const pastWarning = "Warning: The selected date/time is in the past — reminders won't trigger for past dates.";

function isOver({ frequencyType, specificDate, specificDates, time, ...values }: RoutineValues, clock: Clock): boolean {
  const isPast = (date: string) => !!date && isDateTimeInPast(date, time, clock);
  if (frequencyType === 'one-time-only') return isPast(specificDate);
  if (frequencyType === 'specific-dates') return specificDates.length > 0 && specificDates.every(isPast);
  if (!values.hasEndDate || !values.endDate) return false;
  return frequencyType === 'every-x-hours' ? isDateBeforeToday(values.endDate, clock) : isPast(values.endDate);
}

/** Says so when the routine would never ring because its day, or its last day, is over. */
export const findWarning = (values: RoutineValues, clock: Clock): string => (isOver(values, clock) ? pastWarning : '');

/** Without the blanks around texts: what is checked and stored. */
export function trimTexts(values: RoutineValues): RoutineValues {
  const trim = (value: unknown) => (typeof value === 'string' ? value.trim() : value);
  return Object.fromEntries(Object.entries(values).map(([name, value]) => [name, trim(value)])) as never;
}

/** Equal for forms that say the same: the order in which days, dates or measurements were picked makes no difference. */
export const fingerprint = (values: RoutineValues, doesDayOrderCount = false): string =>
  JSON.stringify({
    ...values,
    selectedDays: doesDayOrderCount ? values.selectedDays : [...values.selectedDays].sort(),
    vitalTypes: [...values.vitalTypes].sort(),
    specificDates: [...values.specificDates].sort()
  });

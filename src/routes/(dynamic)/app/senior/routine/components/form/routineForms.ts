import type { RoutineTypeCode } from '#stores/records/types.ts';
import { dailyHabitForm } from '../kinds/dailyHabit.ts';
import { doctorAppointmentForm } from '../kinds/doctorAppointment.ts';
import { healthMeasurementForm } from '../kinds/healthMeasurement.ts';
import { medicationForm } from '../kinds/medication.ts';
import { safetyCheckInForm } from '../kinds/safetyCheckIn.ts';
import { scheduledRoutineForm } from '../kinds/scheduledRoutine.ts';
import type { RoutineForm } from './routineForm.ts';

export const routineForms: Record<RoutineTypeCode, RoutineForm> = {
  'scheduled-routine': scheduledRoutineForm,
  medication: medicationForm,
  'health-measurement': healthMeasurementForm,
  'daily-habit': dailyHabitForm,
  'safety-check-in': safetyCheckInForm,
  'doctor-appointment': doctorAppointmentForm
};

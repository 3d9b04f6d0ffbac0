import type { BuiltKind } from '#routines/builtKinds.ts';
import { dailyHabitForm } from '../kinds/dailyHabit.ts';
import { medicationForm } from '../kinds/medication.ts';
import type { RoutineForm } from './routineForm.ts';

export const routineForms: Record<BuiltKind, RoutineForm> = {
  medication: medicationForm,
  'daily-habit': dailyHabitForm
};

import type { Problems } from '#lib/multi/utils/findProblems.ts';
import type { Routine } from '#stores/records/types.ts';
import type { RoutineValues } from './routineValues.ts';

export interface FieldsProps {
  values: RoutineValues;
  problems: Problems;
  /** What to think about before saving, such as a date in the past. */
  warning: string;
}

/** All that the form of one kind has differently from the others. */
export interface RoutineForm {
  /** Two lines, the second in italics. */
  heading: [string, string];
  introduction: string;
  hint: { emoji: string; iconClass: string; title: string; text: string };
  /** What people call such a routine: "Habit deleted." */
  noun: string;
  /** While a new one is saved, after it, and when a failure has no words of its own. */
  messages: { saving: string; saved: string; failed: string };
  /** The kind's own part of a form. */
  read(routine: Routine): Partial<RoutineValues>;
  /** The kind's own part of a record, from texts without blanks around them. */
  toRecord(values: RoutineValues): Pick<Routine, 'title' | 'details' | 'isReadRemindersAloud'> & Partial<Routine>;
  preview(values: RoutineValues): string;
}

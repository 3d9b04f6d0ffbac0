import type { Problems } from '#lib/multi/utils/findProblems.ts';
import type { Clock } from '#stores/records/clocks.ts';
import type { Routine } from '#stores/records/types.ts';
import type { RoutineValues } from './routineValues.ts';

export interface FieldsProps {
  values: RoutineValues;
  problems: Problems;
  /** What to think about before saving, such as a date in the past. */
  warning: string;
  /** By which the routine rings. */
  clock: Clock;
  isNew: boolean;
  /** The routine's, also before it is stored. */
  id: string;
}

/** All that the form of one kind has differently from the others. */
export interface RoutineForm {
  /** Two or three lines, the second in italics. */
  heading: [string, string, string?];
  introduction: string;
  hint: { emoji?: string; iconClass: string; title: string; text: string };
  /** What people call such a routine: "Habit deleted." */
  noun: string;
  /** While a new one is saved, after it, and when a failure has no words of its own. */
  messages: { saving: string; saved: string; failed: string };
  /** The kind's own part of a form. */
  read(routine: Routine): Partial<RoutineValues>;
  /** The kind's own part of a record, from texts without blanks around them. */
  toRecord(values: RoutineValues): Pick<Routine, 'title' | 'details' | 'isReadRemindersAloud'> & Partial<Routine>;
  preview(values: RoutineValues): string;

  isPreviewTitleInCapitals?: boolean;
  /** Stands in place of an empty preview. */
  emptyPreview?: { title: string; example: string };
  /** Other words about the TV, once the routine exists. */
  tvCardOfStored?: { title: string; text: string };
  /** Where a new form starts otherwise than the others. */
  start?: Partial<RoutineValues>;
  /** Set when the routine is made, and never written again. */
  fixedFields?: Partial<Routine>;
  /** Whether the same days, picked in another order, are a change. */
  doesDayOrderCount?: boolean;
  /** For more than `check`, which applies the kind's rules. The first problem is the one that the toast tells. */
  findProblems?(values: RoutineValues, check: (values: object) => Problems): Problems;
  /** By field, a second problem that goes when the field changes. */
  sharedProblems?: Partial<Record<string, string>>;
  findWarning?(values: RoutineValues, clock: Clock, isNew: boolean): string;
  /** What the card around the form shows while it is typed; by default the title that would be saved. */
  cardHead?(values: RoutineValues, routine: Routine): { title?: string; time?: string; frequency?: string };
}

import { timeUnits } from '#lib/multi/utils/constants.ts';
import { toMillis } from '#stores/records/times.ts';
import type { CaregiverNote } from '#stores/records/types.ts';
import type { Draft } from '#stores/services/writes.ts';

export const journalCategories = [
  { value: 'symptom', label: 'Symptom', emoji: '🔴', iconClass: 'icon-thermometer-simple-duotone', tone: 'symptom' },
  {
    value: 'doctors-order',
    label: "Doctor's Order",
    emoji: '🔵',
    iconClass: 'icon-stethoscope-duotone',
    tone: 'order'
  },
  { value: 'observation', label: 'Observation', emoji: '🟡', iconClass: 'icon-eye-duotone', tone: 'seen' }
] as const;

const plainNote = { label: 'Note', emoji: '📝', iconClass: 'icon-note-duotone', tone: 'other' } as const;

/** A category that a newer version of the app added looks like a plain note. */
export const findCategory = (category: string) =>
  journalCategories.find(({ value }) => value === category) ?? plainNote;

/** `key` and `occurredAt` (in milliseconds) are those of its first entry. */
export type JournalEntryGroup = { key: string; category: string; occurredAt: number; notes: CaregiverNote[] };

/** Runs of one category that lie within an hour of their first entry. */
export function groupEntries(notes: CaregiverNote[]): JournalEntryGroup[] {
  const groups: JournalEntryGroup[] = [];
  for (const note of notes) {
    const last = groups.at(-1);
    const occurredAt = toMillis(note.occurredAt);
    if (last?.category === note.category && Math.abs(last.occurredAt - occurredAt) <= timeUnits.HOUR) {
      last.notes.push(note);
    } else {
      groups.push({ key: note.id, category: note.category, occurredAt, notes: [note] });
    }
  }
  return groups;
}

/** An entry as the form holds it: "2026-07-04", "08:30". */
export type EntryValues = Pick<CaregiverNote, 'category' | 'note'> & { date: string; time: string; draft: Draft };

export const mostCharacters = 2000;

/** Why the text can't be saved; empty when it can. */
export function findNoteProblem(note: string): string {
  if (!note.trim()) return 'Write a short note first — even one line helps.';
  const excess = note.length - mostCharacters;
  return excess > 0 ? `Your note is ${excess} characters over the limit.` : '';
}

export function toRecord({ date, time, category, note }: EntryValues) {
  return { isDeleted: false, status: 'N', occurredAt: new Date(`${date}T${time}`), category, note: note.trim() };
}

import { expect, test } from 'vitest';
import type { CaregiverNote } from '#stores/records/types.ts';
import { findNoteProblem, groupEntries } from './journal.ts';

test.each([
  [
    ['symptom 10:00', 'symptom 09:30', 'symptom 08:45'],
    [2, 1]
  ],
  [['symptom 10:00', 'symptom 09:00'], [2]],
  [
    ['symptom 10:00', 'observation 09:50', 'symptom 09:40'],
    [1, 1, 1]
  ]
])('%j stand in groups of %j', (entries, sizes) => {
  const notes = entries.map((id) => {
    const [category, time] = id.split(' ');
    return { id, category, occurredAt: `2026-03-05T${time}` } as CaregiverNote;
  });
  expect(groupEntries(notes).map((group) => group.notes.length)).toEqual(sizes);
});

test('a note has some text, and at most 2000 characters as typed', () => {
  const full = 'a'.repeat(2000);
  expect(['  ', full, `${full} `].map(findNoteProblem)).toEqual([
    'Write a short note first — even one line helps.',
    '',
    'Your note is 1 characters over the limit.'
  ]);
});

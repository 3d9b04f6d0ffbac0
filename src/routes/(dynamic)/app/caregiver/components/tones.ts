/** The tints of a `LogEntry`'s bar. */
export const tones = {
  done: 'bg-(--tone-done)',
  snoozed: 'bg-(--tone-snoozed)',
  missed: 'bg-(--tone-missed)',
  skipped: 'bg-(--tone-skipped)',
  reading: 'bg-(--tone-reading)',
  note: 'bg-(--tone-note)',
  other: 'bg-(--tone-other)',
  symptom: 'bg-(--tone-symptom)',
  order: 'bg-(--tone-order)',
  seen: 'bg-(--tone-seen)'
};

export type Tone = keyof typeof tones;

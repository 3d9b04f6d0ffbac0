/*
 * Offers the language list with a final "(US)" in labels changed to "(EN)".
 */
import { derived } from 'svelte/store';
import { languages } from '#lib/multi/stores/list.ts';

export const languageOptions = derived(languages, (list) =>
  list.map((one) => ({ ...one, label: one.label.replace(/\(US\)$/, '(EN)') }))
);

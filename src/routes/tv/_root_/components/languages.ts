import { derived } from 'svelte/store';
import { languages } from '#lib/multi/stores/list.ts';

/** Never empty: a list that fails to arrive leaves the former one. */
export const languageOptions = derived(
  languages,
  (list, set) => {
    if (list.length) set(list.map((one) => ({ ...one, label: one.label.replace(/\(US\)$/, '(EN)') })));
  },
  [{ value: 'US', label: 'English (EN)', image: '/flags/us.svg' }]
);

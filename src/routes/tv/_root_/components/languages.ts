import { derived } from 'svelte/store';
import { isInitializingLists, languages } from '#lib/multi/stores/list.ts';
import { isInitializingStrings } from '#lib/multi/stores/string.ts';

export const codeOf = (language: string) => (language === 'US' ? 'EN' : language);

/** Never empty: a list that fails to arrive leaves the former one. */
export const languageOptions = derived(
  languages,
  (list, set) => {
    if (list.length) set(list.map((one) => ({ ...one, label: one.label.replace(/\(US\)$/, '(EN)') })));
  },
  [{ value: 'US', label: 'English (EN)', image: '/flags/us.svg' }]
);

export const isLanguageLoading = derived([isInitializingStrings, isInitializingLists], (flags) => flags.includes(true));

import { showConfirmation } from '#lib/app-template/utils/toast.ts';
import { getStringBody, type Wildcard } from '#lib/multi/stores/string.ts';

/** The string keys of one page: `optionKeys('GENERAL')('title')`. */
export const optionKeys = (area: string) => (name: string) => `TOVIRA.TV.PAGES.OPTIONS.${area}.${name}`;
export const visualKey = optionKeys('VISUAL_CUSTOMIZATION');

/** A card's two texts, whose keys differ in their ends. */
export const cardTexts = (stem: string) => ({ title: `${stem}_title`, description: `${stem}_description` });

/** What is done stays done when its message can't be shown. */
export const showToast = (key: string, wildcards?: Wildcard[]) =>
  showConfirmation(getStringBody(key, wildcards)).catch(console.warn);

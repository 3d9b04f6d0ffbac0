import type { TextsByArea } from './builtInStrings.ts';

/** Texts of the public pages. */
export const publicSiteTexts: TextsByArea = {};

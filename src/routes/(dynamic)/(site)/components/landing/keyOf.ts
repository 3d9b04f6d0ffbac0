import { flavorKeyNamespace } from '#lib/multi/utils/build.ts';

/** The full string key of a text of the landing page: `keyOf('HERO.subtitle')`. */
export const keyOf = (shortKey: string) => `${flavorKeyNamespace}PUBLIC_WEB.PAGES.HOME.${shortKey}`;

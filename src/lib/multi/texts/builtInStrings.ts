import { dialogTexts } from './dialogTexts.ts';
import { pluginErrorsTexts } from './pluginErrorsTexts.ts';
import { publicSiteTexts } from './publicSiteTexts.ts';
import type { StringRecord } from './records.ts';
import { sharedTexts } from './sharedTexts.ts';
import { tvTexts } from './tvTexts.ts';

const allTexts = [sharedTexts, dialogTexts, pluginErrorsTexts, tvTexts, publicSiteTexts];
const formattedKeys = ['SENIOR', 'CAREGIVER'].map((role) => `TOVIRA.PUBLIC_WEB.PAGES.HOME.${role}_CARD.title`);

/** All built-in texts as the records that the language service sends. */
export const builtInStrings: StringRecord[] = allTexts
  .flatMap((texts) => Object.entries(texts))
  .flatMap(([area, names]) => Object.entries(names).map(([name, body]) => ({ fullKey: `${area}.${name}`, body })))
  .map(({ fullKey, body }, index) => ({
    id: index + 1,
    timestampId: '20260413184810243',
    fullKey,
    lag: 'US',
    isHTMLFormat: formattedKeys.includes(fullKey),
    displayLinesOnMobile: 0,
    displayLInesOnPC: 0,
    body,
    tag: ''
  }));

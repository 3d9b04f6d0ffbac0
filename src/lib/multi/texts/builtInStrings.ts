import { capitalizeFirst } from '../utils/text.ts';
import { pluginErrorsTexts } from './pluginErrorsTexts.ts';
import { publicSiteTexts } from './publicSiteTexts.ts';
import type { StringRecord } from './records.ts';
import { sharedTexts } from './sharedTexts.ts';
import { tvTexts } from './tvTexts.ts';

/** English texts by the area of their string key and their own name in it. */
export type TextsByArea = Record<string, Record<string, string>>;

/** The English texts that the app brings along, for as long as the language service has sent none. */
export const builtInStrings: StringRecord[] = [sharedTexts, pluginErrorsTexts, tvTexts, publicSiteTexts]
  .flatMap((texts) => Object.entries(texts))
  .flatMap(([area, names]) => Object.entries(names).map(([name, body]) => ({ fullKey: `${area}.${name}`, body })))
  .map(({ fullKey, body }, index) => ({
    id: index + 1,
    timestampId: '20260413184810243',
    fullKey,
    lag: 'US',
    isHTMLFormat: false,
    displayLinesOnMobile: 0,
    displayLInesOnPC: 0,
    body,
    tag: ''
  }));

const bodies = new Map(builtInStrings.map(({ fullKey, body }) => [fullKey, body]));

/** The built-in text of a string key; for a key without one, words made from its name. Other texts stay as they are. */
export function builtInTextOf(fullKey: string): string {
  return bodies.get(fullKey) || labelFromKey(fullKey);
}

function labelFromKey(fullKey: string): string {
  const name = /^(?:SHARED|TOVIRA|VELL|DREX)\.(?:\w+\.)*(\w+)$/.exec(fullKey)?.[1];
  if (!name) return fullKey;
  const words = name.replace(/^(?:button|label|text|title|error|option)_/, '').replaceAll('_', ' ');
  return capitalizeFirst(words.toLowerCase());
}

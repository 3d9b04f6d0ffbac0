import { capitalizeFirst } from '../utils/text.ts';
import type { TextsByArea } from './records.ts';
import { sharedTexts } from './sharedTexts.ts';

/**
 * The English texts that the app brings along, for as long as the language service has sent none. What the first page
 * may show is here from the start; the start of the language, the public site and the TV each add their own.
 */
const bodies = new Map<string, string>();

export function addBuiltInTexts(texts: TextsByArea): void {
  for (const [area, names] of Object.entries(texts)) {
    for (const [name, body] of Object.entries(names)) bodies.set(`${area}.${name}`, body);
  }
}

addBuiltInTexts(sharedTexts);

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

import { derived, get, writable, type Readable } from 'svelte/store';
import { persistedAsyncStore } from '../reimplement/persistedStore.ts';
import { builtInTextOf } from '../texts/builtInTexts.ts';
import type { StringRecord } from '../texts/records.ts';
import { languageChangeCount, verifyLag } from './config.ts';

/** A placeholder of the text, such as "[CITY_NAME]", and what takes its place. */
export type Wildcard = readonly [placeholder: string, value: string | number];

/** What a text from the language service must hold to be of use. */
export const usableStrings = [{ fullKey: '', body: '' }];
/** The texts of the current language as the language service sent them; empty until the first ones arrived. */
export const stringItems = persistedAsyncStore<StringRecord[]>('multi.string.stringItems:v1', [], {
  like: usableStrings
});
export const isInitializingStrings = writable(false);

/** English comes with the app. */
export const areTextsAtHand = (): boolean => ['US', get(stringItems)[0]?.lag].includes(verifyLag());

let indexed: StringRecord[] | undefined;
let bodies = new Map<string, string>();

function findBody(fullKey: string): string | undefined {
  const records = get(stringItems);
  if (records !== indexed) {
    indexed = records;
    bodies = new Map(records.map((record) => [record.fullKey, record.body]));
  }
  return bodies.get(fullKey);
}

/**
 * The text of a string key in the current language, with the placeholders filled in. What is no string key comes back
 * as it is. Read it again whenever `languageChangeCount` changes, or use `translate`.
 *
 * A text that the language service doesn't have is shown in English: nobody should ever see a raw key.
 */
export function getStringBody(fullKey: string, wildcards: readonly Wildcard[] = []): string {
  let body = findBody(fullKey) || builtInTextOf(fullKey);
  // A function as replacement: "$&" in a person's name is not a pattern.
  for (const [placeholder, value] of wildcards) body = body.replace(placeholder, () => String(value));
  return body;
}

/** `getStringBody` for markup: `$translate('SHARED.COMMON.BUTTON.close')` follows the language by itself. */
export const translate: Readable<typeof getStringBody> = derived(
  [languageChangeCount, stringItems],
  () => getStringBody
);

import { derived, get, writable } from 'svelte/store';
import { persistedAsyncStore } from '../reimplement/persistedStore.ts';
import { builtInLists } from '../texts/builtInLists.ts';
import type { ListRecord } from '../texts/records.ts';
import { languageChangeCount } from './config.ts';
import { isInitializingStrings } from './string.ts';

/** What an item from the language service must hold to be of use. */
export const usableItems = [{ key: '', body: '', tag: '' }];
/** The named lists of the current language as the language service sent them; empty until the first ones arrived. */
export const listItems = persistedAsyncStore<ListRecord[]>('multi.list.listItems:v1', [], { like: usableItems });
export const isInitializingLists = writable(false);
/** The texts or the lists of a language are on their way. */
export const isLanguageLoading = derived([isInitializingStrings, isInitializingLists], (flags) => flags.includes(true));

let indexed: ListRecord[] | undefined;
let lists = new Map<string, ListRecord[]>();

/** The items of a named list in the current language; none when there is no such list. */
export function getListItems(key: string): ListRecord[] {
  const synchronised = get(listItems);
  const records = synchronised.length ? synchronised : builtInLists;
  if (records !== indexed) {
    indexed = records;
    lists = new Map();
    for (const record of records) lists.set(record.key, [...(lists.get(record.key) ?? []), record]);
  }
  return lists.get(key) ?? [];
}

const languageKey = 'SUPPORTED_LANGUAGES';

/** The languages to choose from: "Deutsch (DE)". Never none, even if the service sends lists without them. */
export const languages = derived([languageChangeCount, listItems], () => {
  const items = getListItems(languageKey).filter(({ body, tag }) => body && tag);
  return (items.length ? items : builtInLists.filter(({ key }) => key === languageKey)).map(
    ({ body, tag, iconCode }) => ({ value: tag, label: `${body} (${tag})`, image: iconCode })
  );
});

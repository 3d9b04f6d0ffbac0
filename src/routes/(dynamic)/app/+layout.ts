import HeaderMember from '#components/header/HeaderMember.svelte';
import NavigationBottom from '#components/navigation/NavigationBottom.svelte';
import { syncFirstRecords } from '#stores/account/firstRecords.ts';
import '#stores/records/storedRecords.ts';
import { askBeforeDrawing } from '../opening.ts';

export async function load(): Promise<App.PageData> {
  await askBeforeDrawing(syncFirstRecords);
  return { HeaderMember, NavigationBottom };
}

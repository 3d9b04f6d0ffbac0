import { get } from 'svelte/store';
import { isWideScreen } from '#lib/multi/stores/media.ts';
import { isLoggedIn } from '#stores/records/declarations.ts';
import { uncoverWhileDrawing } from '../opening.ts';
import type { PageLoad } from './$types';

export const load: PageLoad = async ({ parent }) => {
  if (get(isLoggedIn)) return;
  // The page does without it, if need be.
  if (get(isWideScreen)) await import('./components/LayoutAuthCard.svelte').catch(() => {});
  await parent();
  await uncoverWhileDrawing();
};

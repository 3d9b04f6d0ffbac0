import { get } from 'svelte/store';
import { isLoggedIn } from '#stores/records/declarations.ts';
import { uncoverWhileDrawing } from '../../opening.ts';
import type { PageLoad } from './$types';

export const load: PageLoad = async ({ parent }) => {
  await parent();
  if (get(isLoggedIn)) await uncoverWhileDrawing();
};

import { get } from 'svelte/store';
import { isTvDevice } from '#lib/app-template/stores/model.ts';
import { isLoggedIn } from '#stores/records/declarations.ts';
import { letSessionSetOut } from '#stores/services/backend.ts';

export async function load(): Promise<void> {
  // A TV only passes by, and signs in under a name of its own.
  if (get(isLoggedIn) && !get(isTvDevice)) await letSessionSetOut();
}

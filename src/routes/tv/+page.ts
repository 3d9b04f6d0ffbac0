import { get } from 'svelte/store';
import { linkedSeniors } from '#tv/stores/tvDevice.ts';

/** Asked on the way here: a senior may be linked before the page is drawn, which waits for the start and its first steps. */
export const load = () => ({ hadNobody: !get(linkedSeniors).length });

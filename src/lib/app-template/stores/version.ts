import { derived } from 'svelte/store';
import { appInfo } from './model.ts';

/** The installed app's version, "0.0.0" until it is known and in a browser. */
export const currentAppVersion = derived(appInfo, (info) => info?.version ?? '0.0.0');

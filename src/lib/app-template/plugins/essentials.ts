import { registerPlugin } from '@capacitor/core';
import type { EssentialsPlugin } from './essentialsPlugin.ts';

export type * from './essentialsPlugin.ts';

export const Essentials = registerPlugin<EssentialsPlugin>('Essentials', {
  web: () => import('./essentialsWeb.ts').then(({ EssentialsWeb }) => EssentialsWeb)
});

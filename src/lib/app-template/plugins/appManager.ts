import { registerPlugin } from '@capacitor/core';
import type { AppManagerPlugin } from './appManagerPlugin.ts';

export type * from './appManagerPlugin.ts';

export const AppManager = registerPlugin<AppManagerPlugin>('AppManager', {
  web: () => import('./appManagerWeb.ts').then(({ AppManagerWeb }) => AppManagerWeb)
});

import { registerPlugin } from '@capacitor/core';
import type { ToviraAlertsPlugin } from './toviraAlertsPlugin.ts';

export type * from './toviraAlertsPlugin.ts';

export const ToviraAlerts = registerPlugin<ToviraAlertsPlugin>('ToviraAlerts', {
  web: () => import('./toviraAlertsWeb.ts').then(({ ToviraAlertsWeb }) => ToviraAlertsWeb)
});

import { registerPlugin } from '@capacitor/core';

interface AnalyticsPlugin {
  setEnabled(options: { enabled: boolean }): Promise<void>;
  /** An empty text for nobody. */
  setUserId(options: { userId: string }): Promise<void>;
  logEvent(options: { name: string; params: Record<string, unknown> }): Promise<void>;
}

/** Usage statistics of the native app. A browser has its own way. */
export const Analytics = registerPlugin<AnalyticsPlugin>('Analytics');

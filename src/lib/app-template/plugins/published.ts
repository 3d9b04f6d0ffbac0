import { App as PublishedApp, type AppInfo } from '@capacitor/app';
import { CapacitorException, ExceptionCode, registerPlugin } from '@capacitor/core';
import type { PluginWithEvents } from './listenToPlugin.ts';

export { InAppReview } from '@capacitor-community/in-app-review';
export { CapacitorHttp } from '@capacitor/core';
export { Device } from '@capacitor/device';
export { ScreenOrientation } from '@capacitor/screen-orientation';
export { SplashScreen } from '@capacitor/splash-screen';
export { StatusBar, Style as StatusBarStyle } from '@capacitor/status-bar';
export { Toast } from '@capacitor/toast';
export type { AppInfo };

interface AppEvents {
  appStateChange: { isActive: boolean };
  /** The hardware back key. */
  backButton: { canGoBack: boolean };
}

/** The life of the app: its version, the back key, foreground and background, leaving it. */
export const App = PublishedApp as Pick<typeof PublishedApp, 'getInfo' | 'exitApp'> & PluginWithEvents<AppEvents>;

interface PreferencesPlugin {
  set(options: { key: string; value: string }): Promise<void>;
  clear(): Promise<void>;
}

/** Settings that the native side reads too. A browser has no such side. */
export const Preferences = registerPlugin<PreferencesPlugin>('Preferences', {
  web: { set: async () => {}, clear: async () => {} }
});

interface NavigationBarPlugin {
  setColor(options: { color: string; darkButtons: boolean }): Promise<void>;
}

export const NavigationBar = registerPlugin<NavigationBarPlugin>('NavigationBar', {
  web: { setColor: async () => {} }
});

interface SharePlugin {
  share(options: { title?: string; text?: string; url?: string }): Promise<void>;
}

/** @public The system's share sheet. The screens use the browser's own. */
export const Share = registerPlugin<SharePlugin>('Share', {
  web: {
    async share(options: ShareData) {
      if (!navigator.share) throw new CapacitorException('This browser has no share sheet.', ExceptionCode.Unavailable);
      await navigator.share(options);
    }
  }
});

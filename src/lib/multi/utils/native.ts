import { Capacitor } from '@capacitor/core';

/** Whether the page runs inside the app's native shell (phone, tablet or TV) and not in a browser. */
export const isNative: boolean = Capacitor.isNativePlatform();
/** @public @alias */
export const isNativeApp = isNative;

type Bridge = { nativePromise(plugin: string, method: string, options?: object): Promise<unknown> };

/** Calls a native method without registering its plugin, for code that loads before the plugins do. */
export function callNative<Result>(plugin: string, method: string, options?: object): Promise<Result> {
  return (Capacitor as unknown as Bridge).nativePromise(plugin, method, options) as Promise<Result>;
}

/*
 * What the care data needs of subsystems that lie above it. They hand it in when the app starts; until then, and on a
 * device that has no use for it, nothing happens.
 */

type HandedIn = {
  /** Registers this device for pushes. Never fails. */
  registerFcmToken(): Promise<unknown>;
  /** Makes the native alarms forget who was signed in. Never fails. */
  clearNativeAlarmSession(): Promise<void>;
  /** Gives the native alarms a new sign-in. Never fails. */
  relayAuthTokenToNative(): Promise<void>;
};

export const handedIn: HandedIn = {
  registerFcmToken: async () => null,
  clearNativeAlarmSession: async () => {},
  relayAuthTokenToNative: async () => {}
};

export function handIn(functions: Partial<HandedIn>): void {
  Object.assign(handedIn, functions);
}

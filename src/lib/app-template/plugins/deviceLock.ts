import { registerPlugin } from '@capacitor/core';

/** The app's own plugin for the lock of the device. A shell without it fails every call as "UNIMPLEMENTED". */
interface DeviceLockPlugin {
  /** Whether the device has a PIN, a pattern or a password at all. */
  isSecure(): Promise<{ isSecure: boolean }>;
  /** Shows the system's biometric check, with the PIN as fall-back. Giving up is no failure of the call. */
  authenticate(options: { title: string }): Promise<{ isPassed: boolean }>;
}

export const DeviceLock = registerPlugin<DeviceLockPlugin>('DeviceLock');

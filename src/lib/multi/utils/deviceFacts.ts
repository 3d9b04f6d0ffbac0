/** What reports tell about the device. Only the layer above this library knows it. */
export interface DeviceFacts {
  visitorId: string | Promise<string>;
  /** The installed app's version; unknown in a browser. */
  appVersion?: string;
  deviceInfo: object | null;
  browserInfo: object | null;
  permissions: object[];
}

let read: () => Partial<DeviceFacts> = () => ({});

/** Called once at start; `provider` is asked again for every report. */
export function provideDeviceFacts(provider: () => Partial<DeviceFacts>): void {
  read = provider;
}

/** Never fails: a report without these facts is better than none. */
export function getDeviceFacts(): Partial<DeviceFacts> {
  try {
    return read();
  } catch {
    return {};
  }
}

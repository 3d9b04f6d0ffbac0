/*
 * Opens system settings through the native plugin, with a table that pairs each operation with its
 * plugin method and the command for error reports.
 */
import { Essentials } from '#lib/app-template/plugins/essentials.ts';
import { errorReporter } from '#lib/multi/utils/clientError.ts';
import { isNative } from '#lib/multi/utils/native.ts';

const clientError = errorReporter('src/tovira/routes/tv/_root_/components/systemSettings');

/**
 * The literal types from "as const" let TypeScript check the method names against the plugin.
 */
const screens = {
  openSettings: ['openAndroidSettings', 'OPEN_SETTINGS'],
  openNetworkSettings: ['openNetworkSettings', 'OPEN_NETWORK_SETTINGS'],
  openDateTimeSettings: ['openDateTimeSettings', 'OPEN_DATE_TIME_SETTINGS']
} as const;

/** Opens a screen of the system's own settings; a browser has none. */
export function showSystemScreen(operation: keyof typeof screens): void {
  const [method, command] = screens[operation];
  if (isNative) Essentials[method]().catch((error) => clientError(error, operation, command));
}

/*
 * Empties the app's stores one after another, waits a second and reloads the page. The native
 * stores are skipped in a browser.
 */
import { clear } from 'idb-keyval';
import { Essentials } from '#lib/app-template/plugins/essentials.ts';
import { Preferences } from '#lib/app-template/plugins/published.ts';
import { errorReporter } from '#lib/multi/utils/clientError.ts';
import { timeUnits } from '#lib/multi/utils/constants.ts';
import { isNative } from '#lib/multi/utils/native.ts';
import { clearStorageDatabase, stopStorageWrites } from '#lib/multi/utils/storage.ts';
import { delay } from '#lib/multi/utils/time.ts';

const clientError = errorReporter('src/tovira/routes/tv/_root_/components/header/resetAll');

/** Forgets all settings and pictures, and starts anew. The sign-in lies elsewhere, so the TV stays linked. */
export async function resetAll(): Promise<void> {
  // Has to come before the clearing, or a later write could bring back what was just removed.
  stopStorageWrites();
  const steps = {
    localStorage: () => localStorage.clear(),
    preferences: () => isNative && Preferences.clear(),
    database: clearStorageDatabase,
    deviceStorage: () => isNative && Essentials.clearStorage(),
    defaultDatabase: () => clear()
  };
  for (const [step, run] of Object.entries(steps)) {
    // Caught step by step: a store that fails is reported by name, and the others are still
    // cleared.
    try {
      await run();
    } catch (error) {
      clientError(error, 'resetAll', 'RESET_ALL', { params: { step } });
    }
  }
  await delay(timeUnits.SECOND);
  location.reload();
}

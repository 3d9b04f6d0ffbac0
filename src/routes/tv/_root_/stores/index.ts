import { get } from 'svelte/store';
import { initializeSharedNativeStores, initializeSharedStores } from '#lib/app-template/stores/index.ts';
import { persistedSyncStore } from '#lib/multi/reimplement/persistedStore.ts';
import { setPreferredTheme } from '#lib/multi/stores/theme.ts';
import { logBootStep } from '#lib/multi/utils/boot.ts';
import { errorReporter } from '#lib/multi/utils/clientError.ts';
import { isNative } from '#lib/multi/utils/native.ts';
import { initializeGeneralStores } from './general.ts';
import { initializeWeatherStores } from './weather.ts';

const clientError = errorReporter('src/routes/tovira/tv/_root_/stores/index');

const isThemeInitializedBefore = persistedSyncStore('tv.isThemeInitializedBefore:v1', false);

/** Prepares the TV's settings at each start. Never fails. */
export async function initializeStores(): Promise<void> {
  try {
    if (!get(isThemeInitializedBefore)) {
      setPreferredTheme('dark');
      isThemeInitializedBefore.set(true);
    }
    logBootStep('System boot initiated');
    if (isNative) await initializeSharedNativeStores();
    await initializeSharedStores();
    logBootStep('Setting up weather services');
    initializeWeatherStores();
    logBootStep('Finalizing setup');
    initializeGeneralStores();
    logBootStep('Welcome');
  } catch (error) {
    clientError(error, 'initializeStores', 'INITIALIZE_STORES');
  }
}

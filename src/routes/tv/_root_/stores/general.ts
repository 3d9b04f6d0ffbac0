import { derived, get } from 'svelte/store';
import { persistedAsyncStore } from '#lib/multi/reimplement/persistedStore.ts';
import { detectedIsUsDateFormat, detectedTemperatureUnit } from '#lib/multi/stores/config.ts';
import { errorReporter } from '#lib/multi/utils/clientError.ts';
import { settingsOf } from './settingsOf.ts';
import { temperatureUnit } from './weather.ts';

const clientError = errorReporter('src/tovira/routes/tv/_root_/stores/general');
const setting = settingsOf('general');

/** In the device's own storage, where the native side reads it when the TV is switched on. */
export const isAutoStartOnBootEnabled = persistedAsyncStore('stores.general.isAutoStartOnBootEnabled', false);
export const isPushNotificationsAllowed = setting('isPushNotificationsAllowed', false);
export const dateFormat = setting<'US' | 'INT'>('dateFormat', 'US');
export const timeFormat = setting<'24H' | '12H'>('timeFormat', '24H');

export const isUsDateFormatEnabled = derived(dateFormat, (format) => format === 'US');
export const is24HourFormatEnabled = derived(timeFormat, (format) => format === '24H');

const isGeneralStoreInitializedBefore = setting('isGeneralStoreInitializedBefore', false);
const isGeneralStoreMigrated = setting('isGeneralStoreMigrated', false);
const legacyIsUsDateFormat = setting('isUsDateFormatEnabled', false);
const legacyIs24HourFormat = setting('is24HourFormatEnabled', true);

export function initializeGeneralStores(): void {
  try {
    if (!get(isGeneralStoreMigrated)) {
      dateFormat.set(get(legacyIsUsDateFormat) ? 'US' : 'INT');
      timeFormat.set(get(legacyIs24HourFormat) ? '24H' : '12H');
      isGeneralStoreMigrated.set(true);
    }
    if (!get(isGeneralStoreInitializedBefore)) {
      isGeneralStoreInitializedBefore.set(true);
      dateFormat.set(get(detectedIsUsDateFormat) ? 'US' : 'INT');
      temperatureUnit.set(get(detectedTemperatureUnit));
    }
  } catch (error) {
    clientError(error, 'initializeGeneralStores', 'INITIALIZE_GENERAL_STORES');
  }
}

/*
 * Defines the stores for the forecast, its place and the temperature unit, built with one helper
 * under the name "weather". What shows degrees reads a flag derived from the unit, so the two
 * cannot disagree. The initialising function carries a separate yes-or-no setting over into the
 * unit, and a flag of its own keeps a later call from doing so again.
 */
import { derived, get } from 'svelte/store';
import { errorReporter } from '#lib/multi/utils/clientError.ts';
import { settingsOf } from './settingsOf.ts';

export type TemperatureUnit = 'celsius' | 'fahrenheit';

/** As the forecast service answers. */
export interface Forecast {
  current?: {
    time?: string;
    temperature_2m?: number;
    apparent_temperature?: number;
    weather_code?: number;
    wind_speed_10m?: number;
    relative_humidity_2m?: number;
    pressure_msl?: number;
    uv_index?: number;
  };
  daily?: {
    /**
     * The lists run parallel: one index picks the same day in each, so today's place in this one
     * finds today's figures in the others.
     */
    time?: string[];
    weather_code?: number[];
    temperature_2m_max?: number[];
    temperature_2m_min?: number[];
    sunrise?: string[];
    sunset?: string[];
  };
}

const clientError = errorReporter('src/tovira/routes/tv/_root_/stores/weather');
const setting = settingsOf('weather');

export const weather = setting<Forecast | null>('weather', null, {});
export const longitude = setting('longitude', 0.1);
export const latitude = setting('latitude', 51.5);
export const countryName = setting('countryName', 'United Kingdom');
export const cityName = setting('cityName', 'London');
export const temperatureUnit = setting<TemperatureUnit>('temperatureUnit', 'celsius');
export const isWeatherWidgetVisible = setting('isWeatherWidgetVisible', true);
export const isWeatherInitialized = setting('isWeatherInitialized', false);
export const currentWeatherBackgroundQuery = setting('currentWeatherBackgroundQuery', 'sunny mountain landscape');

export const displayTemperatureInCelsius = derived(temperatureUnit, (unit) => unit === 'celsius');

const legacyIsCelsius = setting('displayTemperatureInCelsius', true);
const isWeatherMigrated = setting('isWeatherMigrated', false);

export function initializeWeatherStores(): void {
  try {
    if (get(isWeatherMigrated)) return;
    temperatureUnit.set(get(legacyIsCelsius) ? 'celsius' : 'fahrenheit');
    // Set after the unit, so that an error in between leaves the step to the next call. Without
    // this flag a later call would replace the unit the user has since picked.
    isWeatherMigrated.set(true);
  } catch (error) {
    clientError(error, 'initializeWeatherStores');
  }
}

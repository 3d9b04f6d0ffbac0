// Keeps `weather` the forecast of the stored place, and of no other.
import { get, writable } from 'svelte/store';
import { errorReporter } from '#lib/multi/utils/clientError.ts';
import { timeUnits } from '#lib/multi/utils/constants.ts';
import { delay } from '#lib/multi/utils/time.ts';
import { cityName, countryName, isWeatherInitialized, latitude, longitude, weather } from '../stores/weather.ts';
import { refreshCurrentFromDaily } from './forecast.ts';
import { fetchFallbackPlace, fetchForecast, fetchPrimaryPlace, type Place } from './weatherServices.ts';

const clientError = errorReporter('src/routes/tv/_root_/weather/localWeather');
const london: Place = { latitude: 51.5074, longitude: -0.1278, cityName: 'London', countryName: 'United Kingdom' };
const pause = 2 * timeUnits.SECOND;

/**
 * A count and not a flag, because a fetch from the timer and one from the "online" event can
 * overlap.
 */
export const runningFetches = writable(0);

function storePlace(place: Place): void {
  // Must come before the coordinates are stored, after which no difference would be found. A
  // forecast for the same coordinates stays.
  if (place.latitude !== get(latitude) || place.longitude !== get(longitude)) weather.set(null);
  latitude.set(place.latitude);
  longitude.set(place.longitude);
  cityName.set(place.cityName);
  countryName.set(place.countryName);
}

/** The user's choice: no look-up replaces it. */
export function choosePlace(place: Place): void {
  storePlace(place);
  // Makes fetchWeather skip the look-up; one already under way sees this when it ends and stores
  // nothing.
  isWeatherInitialized.set(true);
}

/**
 * Errors are logged and not passed on, so the caller sees only a place or undefined. The pause
 * follows an error, not an empty answer.
 */
async function askThrice(name: string, ask: () => Promise<Place | undefined>): Promise<Place | undefined> {
  for (let attempt = 1; attempt <= 3; attempt++) {
    try {
      const place = await ask();
      if (place) return place.cityName === '--' ? { ...place, cityName: place.countryName } : place;
    } catch (error) {
      console.warn(`[OptionWeatherLocation] ${name} attempt ${attempt} failed:`, error);
      if (attempt < 3) await delay(pause);
    }
  }
}

/** Tells whether the place is known. London only stands in, until the next fetch looks again. */
async function getLocation(): Promise<boolean> {
  let place = await askThrice('Primary', fetchPrimaryPlace);
  if (!place) {
    console.warn('[OptionWeatherLocation] Primary location fetch failed, attempting fallback...');
    place = await askThrice('Fallback', fetchFallbackPlace);
  }
  // Checked after the look-ups, since the user may have chosen a place while they ran.
  if (get(isWeatherInitialized)) return true;
  if (!place) console.warn('[OptionWeatherLocation] All location services failed. Using default (London, UK).');
  storePlace(place ?? london);
  return !!place;
}

async function loadForecast(isPlaceKnown: boolean): Promise<void> {
  // Kept for the comparison after the wait: an answer for a place that has been left meanwhile is
  // thrown away.
  const [north, east] = [get(latitude), get(longitude)];
  for (let attempt = 1; ; attempt++) {
    try {
      const forecast = await fetchForecast(north, east);
      if (north !== get(latitude) || east !== get(longitude)) return;
      weather.set(forecast);
      // A place that was looked up is confirmed only with its first forecast. While London stands
      // in, the flag stays unset.
      if (isPlaceKnown) isWeatherInitialized.set(true);
      return;
    } catch (error) {
      console.warn(`[WidgetWeather] Weather fetch attempt ${attempt} failed:`, error);
      // Ends the otherwise endless loop. The waits before the second and third attempts are 2 and
      // 4 seconds.
      if (attempt === 3) throw error;
      await delay(pause * attempt);
    }
  }
}

/** A forecast that has run out is dropped: last month's weather is worse than none. */
const fillIn = () => weather.update((forecast) => forecast && refreshCurrentFromDaily(forecast));

/** Fetches now and every ten minutes. Returns what stops it. */
export function syncWeather(): () => void {
  let isPlaceKnown = false;
  let isWaiting = false;

  async function fetchWeather(): Promise<void> {
    isWaiting = !navigator.onLine;
    if (isWaiting) {
      console.warn('[WidgetWeather] Offline detected. Waiting for network...');
      return fillIn();
    }
    runningFetches.update((count) => count + 1);
    try {
      // Once true, this stays true for later fetches, so the look-up is repeated only while no
      // place is known.
      isPlaceKnown ||= get(isWeatherInitialized) || (await getLocation());
      await loadForecast(isPlaceKnown);
    } catch (error) {
      clientError(error, 'fetchWeather', 'FETCH_WEATHER');
      fillIn();
    } finally {
      runningFetches.update((count) => count - 1);
    }
  }

  function keepCurrent(): void {
    const stored = get(weather);
    const filledIn = stored && refreshCurrentFromDaily(stored);
    // An unchanged forecast comes back as the same object, so most minutes write nothing. One that
    // has run out gives null and is left alone here; fillIn drops it when a fetch fails or the
    // device is offline.
    if (filledIn && filledIn !== stored) weather.set(filledIn);
  }

  // With a confirmed place and no fetch put off for lack of network, the ten-minute timer is
  // enough.
  const handleOnline = () => (isWaiting || !get(isWeatherInitialized)) && fetchWeather();
  // Runs before the fetch, so that a stored forecast shows today's figures while the new one is on
  // its way.
  keepCurrent();
  void fetchWeather();
  window.addEventListener('online', handleOnline);
  const timers = [setInterval(fetchWeather, 10 * timeUnits.MINUTE), setInterval(keepCurrent, timeUnits.MINUTE)];
  return () => {
    window.removeEventListener('online', handleOnline);
    timers.forEach(clearInterval);
  };
}

// The four outside services of the weather. Each call is one try, and ends in bounded time.
import * as env from '$app/env/public';
import { CapacitorHttp } from '#lib/app-template/plugins/published.ts';
import { addressOf } from '#lib/multi/utils/build.ts';
import { inTime } from '#stores/services/inTime.ts';
import type { Forecast } from '../stores/weather.ts';

/**
 * A spot as the weather code keeps it. Both names are filled even when a service leaves them out,
 * with '--' or '???' in their place.
 */
export interface Place {
  latitude: number;
  longitude: number;
  cityName: string;
  countryName: string;
}

/**
 * Counted in seconds, so it is multiplied by 1000 for the HTTP client's limits, which are in
 * milliseconds.
 */
const seconds = 15;

/** The browser's side of the client knows no time limits, so there is one of our own around it. */
async function request<Body>(service: string, path: string): Promise<{ status: number; data?: Body }> {
  const limits = { connectTimeout: seconds * 1000, readTimeout: seconds * 1000 };
  // The outer limit is 30, the sum of the two inner ones, so a slow connection followed by a slow
  // answer isn't cut off early.
  return inTime(() => CapacitorHttp.get({ url: addressOf(service) + path, ...limits }), 2 * seconds);
}

/**
 * Looks only at the list of days: it must be there, hold at least one, and have each written as
 * four, two and two digits. The other fields are taken as they come.
 */
function isForecast(data?: Forecast): data is Forecast {
  const days = data?.daily?.time;
  return Array.isArray(days) && days.length > 0 && days.every((day) => /^\d{4}-\d\d-\d\d$/.test(day));
}

/**
 * Throws rather than returning nothing, so the caller can keep what it has. The message may name
 * status 200 when it was the body that failed the check.
 */
export async function fetchForecast(latitude: number, longitude: number): Promise<Forecast> {
  const { status, data } = await request<Forecast>(
    env.PUBLIC_FORECAST_URL,
    `/v1/forecast?latitude=${latitude}&longitude=${longitude}` +
      '&current=temperature_2m,apparent_temperature,weather_code,wind_speed_10m,relative_humidity_2m,pressure_msl,uv_index' +
      '&daily=weather_code,temperature_2m_max,temperature_2m_min,sunrise,sunset&timezone=auto&forecast_days=14'
  );
  // The sign-in page of a hotel's network answers 200 too, and must not replace the stored forecast.
  if (status !== 200 || !isForecast(data)) throw new Error(`Weather API returned status ${status}`);
  return data;
}

export async function searchCities(name: string): Promise<(Place & { displayName: string })[]> {
  type City = { latitude: number; longitude: number; name: string; country?: string; admin1?: string };
  const path = `/v1/search?name=${encodeURIComponent(name)}&count=6&language=en&format=json`;
  const { status, data } = await request<{ results?: City[] }>(env.PUBLIC_GEOCODING_URL, path);
  if (status !== 200) throw new Error(`API Error: ${status}`);
  // An answer without `results` gives an empty list, not an error.
  return (data?.results ?? []).map(({ latitude, longitude, name, country, admin1 }) => {
    const countryName = country || '???';
    // A region named like its city is dropped: Berlin in Berlin gives "Berlin, Germany", while
    // Munich gives "Munich, Bavaria, Germany". The filter also removes a missing region.
    const displayName = [name, admin1 !== name && admin1, countryName].filter(Boolean).join(', ');
    return { latitude, longitude, cityName: name, countryName, displayName };
  });
}

type Name = string | undefined;
/**
 * Covers the field names of both location services. The coordinates stay unknown until `toPlace`
 * has checked their type.
 */
type Answer = Partial<Record<'status' | 'city' | 'cityName' | 'regionName' | 'country' | 'countryName', string>> &
  Partial<Record<'lat' | 'lon' | 'latitude' | 'longitude', unknown>>;

/** Services that don't know answer with nothing or with two zeros. */
function toPlace(latitude: unknown, longitude: unknown, city: Name, country: Name): Place | undefined {
  // Only both zeros together count as no answer; a place on the equator, with latitude 0 and
  // longitude 30, passes.
  if (typeof latitude !== 'number' || typeof longitude !== 'number' || (!latitude && !longitude)) return;
  return { latitude, longitude, cityName: city || '--', countryName: country || '--' };
}

/**
 * Gives nothing when the service answers without a place, but a request that fails or runs out of
 * time still rejects.
 */
export async function fetchPrimaryPlace(): Promise<Place | undefined> {
  const { status, data } = await request<Answer>(env.PUBLIC_IP_LOCATION_URL, '/json/');
  if (status !== 200 || data?.status !== 'success') return;
  return toPlace(data.lat, data.lon, data.city || data.regionName, data.country);
}

/**
 * This answer is not asked for a success word, so the check of the coordinates in `toPlace`
 * decides alone.
 */
export async function fetchFallbackPlace(): Promise<Place | undefined> {
  const { status, data } = await request<Answer>(env.PUBLIC_IP_LOCATION_FALLBACK_URL, '/api/json');
  if (status !== 200 || !data) return;
  return toPlace(data.latitude, data.longitude, data.cityName || data.regionName, data.countryName);
}

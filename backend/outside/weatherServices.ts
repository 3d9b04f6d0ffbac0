// A forecast for the two weeks from today, a few cities, and two services that say where this machine stands.
import type { Service } from './service.ts';

const cities = (
  [
    ['London', 'England', 'United Kingdom', 51.5085, -0.1257],
    ['London', 'Ontario', 'Canada', 42.9834, -81.233],
    ['Londonderry', 'Northern Ireland', 'United Kingdom', 54.9981, -7.3093],
    ['New York', 'New York', 'United States', 40.7143, -74.006],
    ['Tokyo', 'Tokyo', 'Japan', 35.6895, 139.6917],
    ['Berlin', 'Berlin', 'Germany', 52.5244, 13.4105],
    ['Paris', 'Île-de-France', 'France', 48.8534, 2.3488],
    ['Lisbon', 'Lisbon', 'Portugal', 38.7167, -9.1333],
    ['Sydney', 'New South Wales', 'Australia', -33.8679, 151.2073]
  ] as const
).map(([name, admin1, country, latitude, longitude]) => ({ name, admin1, country, latitude, longitude }));

const codes = [1, 0, 61, 95, 3, 80, 45, 71];
const day = 86_400_000;

/** In this machine's time zone, which is the browser's too. */
const localTime = (time: number) =>
  new Date(time - new Date(time).getTimezoneOffset() * 60_000).toISOString().slice(0, 16);

function forecast({ searchParams }: URL, now: number) {
  const [latitude, longitude] = [Number(searchParams.get('latitude')), Number(searchParams.get('longitude'))];
  const warmth = Math.round(36 - Math.abs(latitude) / 2);
  const noon = new Date(now).setHours(12);
  const time = Array.from({ length: 14 }, (_, index) => localTime(noon + index * day).slice(0, 10));
  const turns = time.map((date) => Date.parse(date) / day);
  const weather_code = turns.map((turn) => codes[turn % codes.length]);
  return {
    latitude,
    longitude,
    current: {
      time: localTime(now),
      temperature_2m: warmth + 0.2,
      apparent_temperature: warmth - 1.6,
      weather_code: weather_code[0],
      wind_speed_10m: 11.2,
      relative_humidity_2m: 62,
      pressure_msl: 1016.4,
      uv_index: 2.4
    },
    daily: {
      time,
      weather_code,
      temperature_2m_max: turns.map((turn) => warmth + 1 + (turn % 5)),
      temperature_2m_min: turns.map((turn) => warmth - 3 - (turn % 3)),
      sunrise: time.map((date) => `${date}T06:36`),
      sunset: time.map((date) => `${date}T18:49`)
    }
  };
}

function searchCities({ searchParams }: URL) {
  const typed = (searchParams.get('name') ?? '').trim().toLowerCase();
  const results = cities.filter(({ name }) => typed && name.toLowerCase().startsWith(typed));
  return results.length ? { results } : {};
}

export const weatherServices = (now: () => Date): Service[] => [
  [/^\/forecast\/v1\/forecast$/, (url) => forecast(url, now().getTime())],
  [/^\/cities\/v1\/search$/, searchCities],
  [
    /^\/place\/json\/$/,
    () => ({ status: 'success', lat: 53.35, lon: -6.26, city: 'Dublin', regionName: 'Leinster', country: 'Ireland' })
  ],
  [
    /^\/fallback-place\/api\/json$/,
    () => ({ latitude: 51.9, longitude: -8.47, cityName: 'Cork', regionName: 'Munster', countryName: 'Ireland' })
  ]
];

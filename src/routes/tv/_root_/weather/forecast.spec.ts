/*
 * Runs the forecast helpers on one three-day forecast whose current conditions date from just
 * before midnight, moving the clock past them and then past the last day. The table after that
 * checks how weather codes become labels and pictures.
 */
import { expect, test } from 'vitest';
import { refreshCurrentFromDaily, skyOf, sliceForecastDays } from './forecast.ts';

const forecast = {
  current: { time: '2026-05-05T23:50', temperature_2m: 3, weather_code: 0, uv_index: 4 },
  daily: {
    time: ['2026-05-05', '2026-05-06', '2026-05-07'],
    weather_code: [0, 61, 3],
    temperature_2m_max: [10, 19.8, 12],
    temperature_2m_min: [2, 9.1, 4]
  }
};

test("after midnight an old forecast gives the new day's figures, and nothing once it has run out", () => {
  expect(refreshCurrentFromDaily(forecast, new Date(2026, 4, 5, 23, 59))).toBe(forecast);
  const now = new Date(2026, 4, 6, 0, 1);
  // The mean of 19.8 and 9.1 is 14.45, rounded to 14, and the high of 19.8 is rounded to 20. The
  // UV index has no daily figure here and stays.
  expect(refreshCurrentFromDaily(forecast, now)?.current).toEqual({
    time: '2026-05-06T00:01',
    temperature_2m: 14,
    apparent_temperature: 20,
    weather_code: 61,
    uv_index: 4
  });
  expect(sliceForecastDays(forecast, now).map(({ date }) => date.getDate())).toEqual([7]);
  expect(refreshCurrentFromDaily(forecast, new Date(2026, 4, 8))).toBeNull();
});

// Code 97 misses the thunder entry and falls to the storm one; 10 matches no entry and takes the
// defaults.
test.each([
  [0, false, 'clear', 'moon_night'],
  [61, true, 'drizzle', 'day_rain'],
  [86, false, 'snow', 'moon_snow'],
  [97, true, 'storm', 'day_thunder'],
  [10, true, 'storm', 'day_sunny']
])('code %i, by day %s, is %s', (code, isDay, label, picture) => {
  expect(skyOf(code, isDay)).toMatchObject({ label, picture });
});

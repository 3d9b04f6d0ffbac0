// What a forecast says about now and the next days. Its dates and times are local, without a zone.
import { dateText } from '#lib/multi/utils/days.ts';
import { formatClock } from '#stores/records/times.ts';
import type { Forecast } from '../stores/weather.ts';

const indexOfToday = ({ daily }: Forecast, now: Date) =>
  Array.isArray(daily?.time) ? daily.time.indexOf(dateText(now)) : -1;

/** Conditions of an earlier day give way to today's figures. Null when the forecast doesn't reach today. */
export function refreshCurrentFromDaily(forecast: Forecast, now = new Date()): Forecast | null {
  const { current, daily } = forecast;
  const today = indexOfToday(forecast, now);
  if (today < 0) return null;
  if (current?.time?.startsWith(dateText(now))) return forecast;
  const highest = daily?.temperature_2m_max?.[today] ?? 0;
  const filledIn = {
    time: `${dateText(now)}T${formatClock(now)}`,
    weather_code: daily?.weather_code?.[today] ?? 0,
    temperature_2m: Math.round((highest + (daily?.temperature_2m_min?.[today] ?? 0)) / 2),
    apparent_temperature: Math.round(highest)
  };
  return { ...forecast, current: { ...current, ...filledIn } };
}

/** The five days after today. */
export function sliceForecastDays(forecast: Forecast, now: Date) {
  const { time = [], weather_code, temperature_2m_max } = forecast.daily ?? {};
  return (
    time
      // With a time of day it is read as a local date; alone it would be midnight at Greenwich.
      .map((date, at) => ({
        date: new Date(`${date}T12:00`),
        code: weather_code?.[at],
        highest: temperature_2m_max?.[at]
      }))
      .slice(indexOfToday(forecast, now) + 1)
      .slice(0, 5)
  );
}

export function sunOf(forecast: Forecast, now: Date) {
  const today = Math.max(indexOfToday(forecast, now), 0);
  const [sunrise, sunset] = [forecast.daily?.sunrise?.[today], forecast.daily?.sunset?.[today]].map((time) =>
    time ? new Date(time) : undefined
  );
  return { sunrise, sunset, isDay: !sunrise || !sunset || (now >= sunrise && now < sunset) };
}

export const toDegrees = (celsius: number | undefined, inCelsius: boolean) =>
  typeof celsius === 'number' ? String(Math.round(inCelsius ? celsius : (celsius * 9) / 5 + 32)) : '--';

/** By WMO code: its label, its picture, and what a wallpaper is searched by in the day and at night. */
const skies: [isCode: (code: number) => boolean, label: string, picture: string, day?: string, night?: string][] = [
  [(code) => code === 0, 'sunny', 'sunny', 'sunny mountain landscape', 'clear night sky mountain landscape'],
  [(code) => code === 1, 'partly_cloudy', 'cloudy', 'partly cloudy day landscape', 'partly cloudy night sky landscape'],
  [(code) => code === 2 || code === 3, 'cloudy', 'cloudy', 'overcast moody forest', 'cloudy night sky forest'],
  [(code) => code === 45 || code === 48, 'fog', 'cloudy', 'foggy forest landscape', 'foggy forest landscape'],
  [(code) => code >= 51 && code <= 67, 'drizzle', 'rain', 'misty lake morning', 'misty lake night'],
  [
    (code) => (code >= 71 && code <= 77) || code === 85 || code === 86,
    'snow',
    'snow',
    'winter snow aesthetic',
    'winter snow night aesthetic'
  ],
  [(code) => code >= 80 && code <= 82, 'rain', 'rain', 'rainy window cinematic', 'rainy window night cinematic'],
  [
    (code) => [95, 96, 99].includes(code),
    'thunder',
    'thunder',
    'lightning storm nature',
    'lightning storm night nature'
  ],
  [(code) => code >= 95, 'storm', 'thunder']
];

export const weatherKey = (label: string) => `TOVIRA.TV.COMPONENTS.LAYOUTS.WIDGETS.WEATHER.label_${label}`;

export function skyOf(code: number | undefined, isDay: boolean) {
  const [, label = 'storm', picture = 'sunny', day, night] = skies.find(([isCode]) => isCode(code ?? -1)) ?? [];
  if (isDay) return { label, picture: `day_${picture}`, phrase: day };
  return {
    label: label === 'sunny' ? 'clear' : label,
    picture: picture === 'sunny' ? 'moon_night' : `moon_${picture}`,
    phrase: night
  };
}

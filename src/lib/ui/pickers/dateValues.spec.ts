/*
 * Checks that a calendar day survives being stored and read back in several time zones, while
 * today and the current time follow the device's own zone. The zone comes from a stubbed TZ.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import {
  dateStringsToTimestamps,
  dateStringToTimestamp,
  getCurrentTimeString,
  getTodayDateString,
  timestampToDateString
} from './dateValues.ts';

beforeEach(() => vi.useFakeTimers());
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllEnvs();
});

test.each(['America/New_York', 'Pacific/Auckland', 'Europe/Berlin'])('a day stays the same day in %s', (zone) => {
  vi.stubEnv('TZ', zone);
  const stored = dateStringToTimestamp('2025-03-09')!;
  expect(stored.toISOString()).toBe('2025-03-09T12:00:00.000Z');
  const seconds = stored.getTime() / 1000;
  // Three shapes that a stored moment can have; each must give the same UTC day.
  for (const moment of [stored, { seconds, nanoseconds: 0 }, { toDate: () => stored }]) {
    expect(timestampToDateString(moment)).toBe('2025-03-09');
  }
});

// New York is four hours behind UTC in July, so 02:30 is still 22:30 of the day before.
test.each([
  ['America/New_York', '2026-07-05T02:30:00Z', '2026-07-04', '22:30'],
  ['Europe/Berlin', '2026-07-04T22:30:00Z', '2026-07-05', '00:30']
])('a reminder set late in the evening in %s starts on the day there', (zone, now, day, time) => {
  vi.stubEnv('TZ', zone);
  vi.setSystemTime(now);
  expect(getTodayDateString()).toBe(day);
  expect(timestampToDateString(undefined)).toBe(day);
  expect(getCurrentTimeString()).toBe(time);
});

test('texts without a date are left out', () => {
  // The first two have fewer than three parts; 30 February counts on to 1 March.
  expect(dateStringsToTimestamps(['2025-03', 'abc', '2024-02-30'])).toEqual([new Date('2024-03-01T12:00:00Z')]);
});

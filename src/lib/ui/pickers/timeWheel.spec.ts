/*
 * Checks how times typed as text are shown on both clocks, and where the wheels open for them.
 */
import { expect, test } from 'vitest';
import { displayTime, formatTime, fromTwelve, parseTime, toTwelve } from './timeWheel.ts';

test.each([
  ['00:30', '00:30', '12:30 AM'],
  ['12:05', '12:05', '12:05 PM'],
  ['23:05', '23:05', '11:05 PM'],
  ['7:5', '07:05', '7:05 AM'],
  ['noon', '', '']
])('%s reads as "%s" and "%s"', (text, long, short) => {
  expect([displayTime(text, '24'), displayTime(text, '12')]).toEqual([long, short]);
});

// Numbers beyond the clock are clamped; without a colon both parts are 0, otherwise just the
// unreadable one.
test.each([
  ['25:99', '23:59'],
  ['noon', '00:00'],
  ['x:15', '00:15']
])('%s opens at %s', (text, expected) => {
  expect(formatTime(parseTime(text))).toBe(expected);
});

// Midnight is the delicate case: 0 becomes 12 AM, and 12 % 12 gives 0 again.
test('every hour comes back from the clock of twelve', () => {
  for (let hour = 0; hour < 24; hour++) {
    const twelve = toTwelve(hour);
    expect(fromTwelve(twelve.hour, twelve.period)).toBe(hour);
  }
});

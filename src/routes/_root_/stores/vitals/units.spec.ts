import { expect, test } from 'vitest';
import { convertTemperature, convertWeight } from './units.ts';

test.each([
  [70, 'kg', 'lbs', 154],
  [154, 'lbs', 'kg', 70],
  [70.6, 'kg', 'kg', 71]
])('a weight of %d %s is shown as %s: %d', (value, from, to, shown) => {
  expect(convertWeight(value, from, to)).toBe(shown);
});

test.each([
  [37, 'celsius', 'fahrenheit', 98.6],
  [98.6, 'fahrenheit', 'celsius', 37],
  [36.65, 'celsius', 'celsius', 36.7]
])('a temperature of %d %s is shown as %s: %d', (value, from, to, shown) => {
  expect(convertTemperature(value, from, to)).toBe(shown);
});

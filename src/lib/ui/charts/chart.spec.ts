import { expect, test } from 'vitest';
import { canDraw, layOutChart, type ChartOptions } from './chart.ts';

const aSeries = (values: (number | null)[]) => [{ name: 'Pulse', color: 'red', values }];

const layOut = (values: (number | null)[], options: Partial<ChartOptions> = {}) =>
  layOutChart({
    series: aSeries(values),
    count: values.length,
    type: 'area',
    look: 'card',
    isSmooth: true,
    width: 300,
    height: 150,
    ...options
  });

test.each([
  [[70, null], 'area', false],
  [[70, null, 72], 'line', true],
  [[70], 'bars', true],
  [[], 'bars', false]
] as const)('%j can be drawn as %s: %s', (values, type, expected) => {
  expect(canDraw(aSeries([...values]), type)).toBe(expected);
});

test.each<[(number | null)[], Partial<ChartOptions>]>([
  [[70, 70], {}],
  [[70, null, 0], {}],
  [[64], { type: 'bars', look: 'axes' }],
  [[0, 0], { type: 'bars' }],
  [[97, 110], { type: 'line', look: 'axes', range: [0, 100] }]
])('every value of %j stands inside the box (%j)', (values, options) => {
  const { points } = layOut(values, options).shapes[0]!;
  expect(points).toHaveLength(values.filter((value) => value !== null).length);
  expect(points.filter(({ x, y }) => x >= 0 && x <= 300 && y >= 0 && y <= 150)).toEqual(points);
});

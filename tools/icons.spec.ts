// @vitest-environment node
import { expect, test } from 'vitest';
import { findDrawings } from './icons.ts';

test.each([
  ['<span class="size-6 icon-bell-bold">', { 'icon-bell-bold': 1 }],
  ["'icon-night dark:icon-day'", { 'icon-night': 1, 'dark:icon-day': 1 }],
  ['{ icon: "tovira-icon-medication" }', { 'tovira-icon-medication': 2 }],
  ['text-warning-icon reminder-icon-bell var(--icon-tint) icon-no-such-drawing', {}]
])('a module with %s brings its drawings, in so many inks: %o', (code, inks) => {
  const found = Object.entries(findDrawings(code)).map(([className, drawing]) => [className, drawing.length]);
  expect(Object.fromEntries(found)).toEqual(inks);
});

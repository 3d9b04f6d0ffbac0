// @vitest-environment node
import { expect, test } from 'vitest';
import { findCircles, readImports } from './imports.ts';

const imports = readImports();

test('no files import each other in a circle', () => {
  expect(findCircles(imports)).toEqual([]);
});

test('a circle would be found, across an alias too', () => {
  const withCircle = new Map(imports).set('src/lib/multi/utils/constants.ts', ['src/routes/+layout.svelte']);
  expect(findCircles(withCircle)).not.toEqual([]);
});

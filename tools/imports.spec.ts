// @vitest-environment node
import { expect, test } from 'vitest';
import { findCircles, importsIn, readImports } from './imports.ts';

const imports = readImports();

test('no files import each other in a circle', () => {
  expect(findCircles(imports)).toEqual([]);
});

test('a circle would be found, across an alias too', () => {
  const withCircle = new Map(imports).set('src/lib/multi/utils/constants.ts', ['src/routes/+layout.svelte']);
  expect(findCircles(withCircle)).not.toEqual([]);
});

test.for([
  "import type { A } from './a.ts';",
  "export { a } from './a.ts';",
  "import './a.ts';",
  "type A = import('./a.ts').A;",
  "const { a } = await import(\n  './a.ts'\n);"
])('%j counts', (source) => {
  expect(importsIn(source)).toEqual(['./a.ts']);
});

import { globSync } from 'node:fs';
import { resolve } from 'node:path';
import { expect, test, vi } from 'vitest';

// Not by `import.meta.glob`, after which the search for dead code would take all of them as used.
const modules = globSync('src/lib/multi/**/*.{ts,svelte}', { exclude: ['**/*.spec.ts'] });

test.for(modules)('%s loads before all others', { timeout: 30_000 }, async (path) => {
  vi.resetModules();
  await expect(import(/* @vite-ignore */ resolve(path))).resolves.toBeDefined();
});

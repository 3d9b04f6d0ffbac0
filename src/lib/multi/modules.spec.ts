import { expect, test, vi } from 'vitest';

const modules = import.meta.glob(['./**/*.{ts,svelte}', '!./**/*.spec.ts']);

test.for(Object.keys(modules))('%s loads before all others', { timeout: 30_000 }, async (path) => {
  vi.resetModules();
  await expect(modules[path]!()).resolves.toBeDefined();
});

import { expect, test, vi } from 'vitest';

const modules = import.meta.glob('./**/*.{ts,svelte}', { exhaustive: true });

test.for(Object.keys(modules).filter((path) => !path.endsWith('.spec.ts')))(
  'loads %s alone, before any other module',
  async (path) => {
    vi.resetModules();
    await expect(modules[path]!()).resolves.toBeDefined();
  }
);

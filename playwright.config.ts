import { defineConfig } from '@playwright/test';
import { browserPath } from './tools/browser.ts';

/** Each run leaves its pictures in a folder of its own, so that two can go on at once. The workers inherit the name. */
process.env.TEST_RUN ??= new Date().toISOString().replace(/\D/g, '');

export default defineConfig({
  testDir: 'tests',
  testMatch: '**/*.test.ts',
  fullyParallel: true,
  // Generous, as nobody waits for a test that passes: a busy machine is no fault of the app.
  timeout: 60_000,
  expect: { timeout: 15_000 },
  workers: Number(process.env.WORKERS) || '75%',
  globalSetup: './tests/helpers/build.ts',
  reporter: 'list',
  outputDir: `test-results/${process.env.TEST_RUN}`,
  use: {
    viewport: { width: 390, height: 844 },
    locale: 'en-US',
    screenshot: 'only-on-failure', // More is told by `npx playwright test --trace on`.
    launchOptions: { executablePath: browserPath() }
  }
});

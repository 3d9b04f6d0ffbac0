import { defineConfig } from '@playwright/test';
import { browserPath } from './tools/browser.ts';

export default defineConfig({
  testDir: 'tests',
  testMatch: '**/*.test.ts',
  fullyParallel: true,
  workers: Number(process.env.WORKERS) || '75%',
  forbidOnly: !!process.env.CI,
  globalSetup: './tests/build.ts',
  reporter: 'list',
  use: {
    viewport: { width: 390, height: 844 },
    locale: 'en-US',
    trace: 'retain-on-failure',
    launchOptions: { executablePath: browserPath() }
  }
});

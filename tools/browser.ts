// The browser for the tests: BROWSER_PATH, or Chromium or Chrome on the PATH, or Playwright's own. Installs one if none is there.
import { execSync } from 'node:child_process';
import { existsSync } from 'node:fs';
import { delimiter, join } from 'node:path';
import { chromium } from '@playwright/test';

const onPath = (...names: string[]) =>
  (process.env.PATH ?? '').split(delimiter).flatMap((folder) => names.map((name) => join(folder, name)));

function find(): string | undefined {
  const installed = onPath('chromium', 'google-chrome', 'chromium-browser');
  return [process.env.BROWSER_PATH ?? '', ...installed, chromium.executablePath()].find(existsSync);
}

/** A whole browser, for the few tests that need notifications. */
export function wholeBrowserPath(): string {
  const found = find();
  if (found) return found;
  const debianRoot = process.getuid?.() === 0 && existsSync('/etc/debian_version');
  const install = debianRoot
    ? 'apt-get update -qq && apt-get install -qqy --no-install-recommends chromium chromium-headless-shell'
    : 'npx playwright install chromium';
  console.log(`No browser found. Running: ${install}`);
  execSync(install, { stdio: 'inherit' });
  return find() ?? chromium.executablePath();
}

/** The browser's bare shell where there is one: the whole browser also draws its own bars for every person of a test. */
export function browserPath(): string {
  const whole = wholeBrowserPath();
  return process.env.BROWSER_PATH ?? onPath('chromium-headless-shell').find(existsSync) ?? whole;
}

// The browser for the tests: BROWSER_PATH, or Chromium or Chrome on the PATH, or Playwright's own. Installs one if none is there.
import { execSync } from 'node:child_process';
import { existsSync } from 'node:fs';
import { delimiter, join } from 'node:path';
import { chromium } from '@playwright/test';

/** The shell first: a whole browser also draws its own bars for every person of every test. */
const names = ['chromium-headless-shell', 'chromium', 'google-chrome', 'chromium-browser'];

function find(): string | undefined {
  const folders = (process.env.PATH ?? '').split(delimiter);
  const onPath = names.flatMap((name) => folders.map((folder) => join(folder, name)));
  return [process.env.BROWSER_PATH ?? '', ...onPath, chromium.executablePath()].find(existsSync);
}

export function browserPath(): string {
  const found = find();
  if (found) return found;
  const debianRoot = process.getuid?.() === 0 && existsSync('/etc/debian_version');
  const install = debianRoot
    ? 'apt-get update -qq && apt-get install -qqy --no-install-recommends chromium-headless-shell'
    : 'npx playwright install chromium';
  console.log(`No browser found. Running: ${install}`);
  execSync(install, { stdio: 'inherit' });
  return find() ?? chromium.executablePath();
}

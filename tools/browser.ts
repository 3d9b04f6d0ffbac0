// The browser for the tests: BROWSER_PATH, or Chromium or Chrome on the PATH, or Playwright's own. Installs one if none is there.
import { execSync } from 'node:child_process';
import { existsSync, globSync } from 'node:fs';
import { delimiter, join } from 'node:path';
import { chromium } from '@playwright/test';

const onPath = (...names: string[]) =>
  (process.env.PATH ?? '').split(delimiter).flatMap((folder) => names.map((name) => join(folder, name)));

const isDebianRoot = process.getuid?.() === 0 && existsSync('/etc/debian_version');
const fromDebian = (packages: string) =>
  `apt-get update -qq && apt-get install -qqy --no-install-recommends ${packages}`;

function find(): string | undefined {
  const installed = onPath('chromium', 'google-chrome', 'chromium-browser');
  return [process.env.BROWSER_PATH ?? '', ...installed, chromium.executablePath()].find(existsSync);
}

/** A whole browser, for the few tests that need notifications. */
export function wholeBrowserPath(): string {
  const found = find();
  if (found) return found;
  const install = isDebianRoot ? fromDebian('chromium chromium-headless-shell') : 'npx playwright install chromium';
  console.log(`No browser found. Running: ${install}`);
  execSync(install, { stdio: 'inherit' });
  return find() ?? chromium.executablePath();
}

/** The browser's bare shell where there is one: the whole browser also draws its own bars for every person of a test. */
export function browserPath(): string {
  const whole = wholeBrowserPath();
  return process.env.BROWSER_PATH ?? onPath('chromium-headless-shell').find(existsSync) ?? whole;
}

const findSafari = () =>
  ['WebKitWebDriver', 'Xvfb'].every((name) => onPath(name).some(existsSync))
    ? globSync('/usr/lib/*/webkit2gtk-4.1/MiniBrowser')[0]
    : undefined;

/** A window of Safari's engine, or nothing where that can't be had: then its test is left out. */
export function safariPath(): string | undefined {
  // What `npm test` has found, its tests needn't look for again.
  process.env.SAFARI_PATH ??= findSafari() ?? installSafari() ?? '';
  return process.env.SAFARI_PATH || undefined;
}

function installSafari(): string | undefined {
  if (!isDebianRoot) return;
  const install = fromDebian('webkit2gtk-driver xvfb');
  console.log(`Safari's engine not found. Running: ${install}`);
  try {
    execSync(install, { stdio: 'inherit' });
  } catch {
    // No network, or another system's packages. Whoever asks says that it was left out.
  }
  return findSafari();
}

/*
 * Checks how an app's markup is read: which processor types it admits and which site addresses
 * become links.
 */
import { expect, test } from 'vitest';
import { readApp, runsOn } from './recommendedApps.ts';

// Entries must match exactly: "arm, x86" splits into "arm" and " x86", and the leading space makes
// the second one differ.
test.each([
  ['<div>', 'x86', false],
  ['<div data-supported-abis="unlimited">', undefined, true],
  ["<div data-supported-abis='arm,x86'>", 'x86', true],
  ['<div data-supported-abis="arm, x86">', 'x86', false],
  ['<div data-supported-abis="X86">', 'x86', false]
])('%s on %s is shown: %s', (body, cpuArch, isShown) => {
  expect(runsOn(body, cpuArch)).toBe(isShown);
});

test.each([
  ['https://example.com/app', 'https://example.com/app'],
  [' JavaScript:alert(1)', ''],
  ['intent://scan', ''],
  ['', '']
])('the site %j becomes the link %j', (address, link) => {
  expect(readApp(`<div data-site-url="${address}">`, 'https://localhost/').siteUrl).toBe(link);
});

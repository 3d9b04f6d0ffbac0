import { expect, test } from 'vitest';
import { sharedTexts } from '#lib/multi/texts/sharedTexts.ts';
import { installErrorRules, mapInstallError } from './installErrors.ts';

const texts = sharedTexts['SHARED.ACTIONS.INSTALL']!;

test.each([
  ['java.io.IOException: failed to allocate 52428800', 'insufficient_storage'],
  ['Failure [INSTALL_FAILED_VERSION_DOWNGRADE]', 'downgrade'],
  ['INSTALL_FAILED_INVALID_APK: signatures are inconsistent', 'corrupted'],
  ['NullPointerException', 'unknown_error'],
  ['A NullPointerException somewhere', 'no_match'],
  ['', 'no_match']
])('the installer says %j: %s', (message, name) => {
  expect(mapInstallError(message).message).toBe(texts[name]);
});

test('every rule has words', () => {
  expect(installErrorRules.filter(({ key }) => !texts[key.split('.').at(-1)!])).toEqual([]);
});

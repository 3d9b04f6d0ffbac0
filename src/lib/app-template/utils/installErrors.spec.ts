/*
 * Runs installer messages through the mapping and compares the resulting words with the built-in
 * texts, then checks that each rule has a text.
 */
import { expect, test } from 'vitest';
import { addBuiltInTexts } from '#lib/multi/texts/builtInTexts.ts';
import { dialogTexts } from '#lib/multi/texts/dialogTexts.ts';
import { installErrorRules, mapInstallError } from './installErrors.ts';

addBuiltInTexts(dialogTexts);
const texts = dialogTexts['SHARED.ACTIONS.INSTALL']!;

// The third message also contains a pattern of `invalid_apk`; `corrupted` wins because its rule
// stands earlier.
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
  // Comparing the leftover rules with an empty list makes a failure show which ones lack words.
  expect(installErrorRules.filter(({ key }) => !texts[key.split('.').at(-1)!])).toEqual([]);
});

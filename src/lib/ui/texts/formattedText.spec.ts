/*
 * Checks that names can't bring marks or direction signs into a formatted text, and that only
 * simple marks are split.
 */
import { expect, test } from 'vitest';
import { boldName, splitSimpleMarks } from './formattedText.ts';

test('a name in bold is shown as it was typed, and turns nothing round', () => {
  expect(boldName('<Anna & Ben>')).toBe('<b>&lt;Anna &amp; Ben&gt;</b>');
  // U+2069 would end an isolated stretch, and U+202E would turn what follows.
  expect(boldName('Anna\u2069\u202E')).toBe('<b>Anna</b>');
});

// A lone "&" passes, but one before a letter, or a leftover "<", gives undefined.
test.each([
  ['APK & Web', [{ text: 'APK & Web' }]],
  ['<strong>3 in 4</strong> seniors', [{ tag: 'strong', text: '3 in 4' }, { text: ' seniors' }]],
  ['Taken.<br><em>Relax.</em>', [{ text: 'Taken.' }, { tag: 'br', text: '' }, { tag: 'em', text: 'Relax.' }]],
  ['<em onclick="x()">Relax.</em>', undefined],
  ['<strong>One <em>two</em></strong>', undefined],
  ['<strong>Anna &amp; Ben</strong>', undefined],
  ['<strong>Never closed', undefined]
])('splits %j only if its marks are simple', (text, parts) => {
  expect(splitSimpleMarks(text)).toEqual(parts);
});

import { globSync, readFileSync } from 'node:fs';
import { expect, test } from 'vitest';
import { builtInStrings } from './builtInStrings.ts';
import { builtInTextOf } from './builtInTexts.ts';

// Not by `import.meta.glob`, after which the search for dead code would take every file as used.
const sources = globSync('src/**/*.{ts,svelte}', { exclude: ['src/lib/multi/texts/**'] });

test('every string key in the code has an English text', () => {
  const texts = new Set(builtInStrings.map(({ fullKey }) => fullKey));
  const missing = sources.flatMap((path) =>
    Array.from(
      readFileSync(path, 'utf8').matchAll(/(['"`])((?:SHARED|TOVIRA)\.(?:\w+\.)*[a-z\d]\w*)\1/g),
      ([, , key]) => key!
    )
      .filter((key) => !texts.has(key))
      .map((key) => `${path}: ${key}`)
  );
  expect(sources).not.toEqual([]);
  expect(missing).toEqual([]);
});

test.each([
  ['SHARED.COMMON.BUTTON.close', 'Close'],
  ['SHARED.COMMON.BUTTON.select_all', 'Select all'],
  ['TOVIRA.TV.PAGES.OPTIONS.label_parental_control', 'Parental control'],
  ['The key SHARED.COMMON.BUTTON.close is missing.', 'The key SHARED.COMMON.BUTTON.close is missing.'],
  ['Add a routine', 'Add a routine'],
  ['', '']
])('shows %j as %j', (key, text) => {
  expect(builtInTextOf(key)).toBe(text);
});

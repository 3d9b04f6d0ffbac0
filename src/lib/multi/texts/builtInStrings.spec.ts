import { expect, test } from 'vitest';
import { builtInStrings } from './builtInStrings.ts';
import { builtInTextOf } from './builtInTexts.ts';

const sources = import.meta.glob<string>(['/src/**/*.{ts,svelte}', '!/src/lib/multi/texts/**'], {
  query: '?raw',
  import: 'default',
  eager: true
});

test('every string key in the code has an English text', () => {
  const texts = new Set(builtInStrings.map(({ fullKey }) => fullKey));
  const missing = Object.entries(sources).flatMap(([path, source]) =>
    Array.from(source.matchAll(/(['"`])((?:SHARED|TOVIRA)\.(?:\w+\.)*[a-z\d]\w*)\1/g), ([, , key]) => key!)
      .filter((key) => !texts.has(key))
      .map((key) => `${path}: ${key}`)
  );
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

// @vitest-environment node
import { expect, test } from 'vitest';
import { keepUsed } from './inlineStyles.ts';

test.each([
  ['.p-4{padding:16px}', true],
  ['.p-40{padding:160px}', false],
  ['.lg\\:w-52\\.5{width:210px}', true],
  ['.dark\\:icon-day:where(.dark,.dark *){mask:none}', true],
  ['.p-2,.p-4{margin:0}', true],
  [':is(.\\*\\:h-full>*){height:100%}', true],
  ['.icon-pill:before{content:""}', false]
])('a drawn page carries the utility %s: %s', (rule, isKept) => {
  const classes = new Set(['p-4', 'lg:w-52.5', 'dark:icon-day', '*:h-full']);
  const sheet = (utilities: string) => `.dark{color:#fff}@layer utilities{${utilities}}`;
  expect(keepUsed(sheet(rule), classes)).toBe(sheet(isKept ? rule : ''));
});

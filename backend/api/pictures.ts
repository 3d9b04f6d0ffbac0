// Stands in for the host of pictures that are no part of the app: a glyph for each relationship, portraits to choose
// from, and for everything else, such as wallpapers, a calm area of colour, with a figure in it where a person is meant.
import { createHash } from 'node:crypto';
import { readFileSync } from 'node:fs';
import type { Handler } from '../http.ts';

const figure =
  '<g fill="#fff" opacity=".85"><circle cx="80" cy="62" r="27"/><path d="M26 160a54 54 0 0 1 108 0z"/></g>';

function drawArea(path: string): string {
  const hue = createHash('sha256').update(path).digest().readUInt16BE() % 360;
  return `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 160 160" preserveAspectRatio="xMidYMid slice">
<linearGradient id="g" x2="1" y2="1"><stop stop-color="hsl(${hue} 45% 80%)"/><stop offset="1" stop-color="hsl(${(hue + 40) % 360} 45% 62%)"/></linearGradient>
<rect width="160" height="160" fill="url(#g)"/>${path.includes('/avatars/') ? figure : ''}</svg>`;
}

const glyphs: Record<string, string> = {
  daughter: 'flower',
  son: 'baseball-cap',
  'spouse-partner': 'heart',
  'other-relative': 'tree',
  'nurse-care-worker': 'first-aid-kit',
  doctor: 'stethoscope',
  'friend-neighbor': 'coffee'
};

/** It brings its own ground, so that it can be seen in both themes. Browsers tell a picture which one its page has. */
const relationshipColors = `<style>
svg { --ground: #e9e1fa; --ink: #33265a; --tint: #f4b183 }
@media (prefers-color-scheme: dark) { svg { --ground: #2d2548; --ink: #e9e0fb; --tint: #b56f3f } }
</style>`;

function drawRelationship(path: string): string | undefined {
  const name = /\/relationship\/([\w-]+)\.svg$/.exec(path)?.[1] ?? '';
  if (!Object.hasOwn(glyphs, name)) return;
  const glyph = glyphs[name];
  const file = new URL(`../../node_modules/@phosphor-icons/core/assets/duotone/${glyph}-duotone.svg`, import.meta.url);
  const lines = readFileSync(file, 'utf8')
    .replace(/^<svg[^>]*>|<\/svg>$/g, '')
    .replaceAll('opacity="0.2"', 'style="fill:var(--tint)"');
  return `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 256 256">${relationshipColors}
<circle cx="128" cy="128" r="128" style="fill:var(--ground)"/>
<g style="fill:var(--ink)" transform="translate(51 51) scale(.6)">${lines}</g></svg>`;
}

const portraits: Record<string, [drawing: string, ground: string]> = {
  'default-senior': ['margaret', '#a5d6c5'],
  'default-caregiver': ['anna', '#d9cef0'],
  'default-both': ['josef', '#fbe0cc'],
  'preset-one': ['margaret', '#ffe59c'],
  'preset-two': ['josef', '#c6d6f7'],
  'preset-three': ['anna', '#b4dcd8'],
  'preset-four': ['margaret', '#f8c9c5'],
  'preset-five': ['josef', '#ffe59c'],
  'preset-six': ['anna', '#f8c9c5'],
  'preset-seven': ['margaret', '#c6d6f7'],
  'preset-eight': ['josef', '#d9cef0']
};

function drawPortrait(path: string): string | undefined {
  const name = /\/avatars\/([\w-]+)\.png$/.exec(path)?.[1] ?? '';
  if (!Object.hasOwn(portraits, name)) return;
  const [drawing, ground] = portraits[name]!;
  const file = new URL(`../../src/lib/ui/pictures/assets/portrait-${drawing}.svg`, import.meta.url);
  return readFileSync(file, 'utf8').replace('>', `><rect width="160" height="160" fill="${ground}"/>`);
}

export const pictures: Handler = {
  handle(_request, response, { pathname }) {
    if (!pathname.startsWith('/pictures/')) return false;
    response.writeHead(200, { 'content-type': 'image/svg+xml', 'cache-control': 'max-age=3600' });
    response.end(drawRelationship(pathname) ?? drawPortrait(pathname) ?? drawArea(pathname));
    return true;
  }
};

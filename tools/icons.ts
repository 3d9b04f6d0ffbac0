/**
 * Tailwind utilities for icons: `icon-NAME` draws the Phosphor icon NAME (`icon-bell`, `icon-bell-bold`,
 * `icon-bell-fill`, `icon-bell-duotone`), `tovira-icon-NAME` a glyph of the product's own list. An icon is as large as
 * the text around it at the browser's normal text size, and has its colour. Only the icons that the source names reach
 * the page.
 */
import { readdirSync, readFileSync } from 'node:fs';
import plugin from 'tailwindcss/plugin';
import { generalIcons, productIcons } from '../src/lib/ui/theme/icons.ts';

const assets = new URL('../node_modules/@phosphor-icons/core/assets/', import.meta.url);
const files: Record<string, string> = {};
for (const weight of ['regular', 'bold', 'fill', 'duotone']) {
  for (const file of readdirSync(new URL(weight, assets))) files[file.slice(0, -4)] = `${weight}/${file}`;
}

function fileOf(name: string, usedBy: string): string {
  const file = files[name];
  if (!file) throw new Error(`icons: "${usedBy}" names "${name}", which is no Phosphor icon.`);
  return file;
}
const filesOf = (names: Record<string, string>) =>
  Object.fromEntries(Object.entries(names).map(([name, drawing]) => [name, fileOf(drawing, name)]));

const mask = (paths: string) =>
  `url("data:image/svg+xml,${`<svg xmlns='http://www.w3.org/2000/svg' viewBox='0 0 256 256'>${paths}</svg>`
    .replaceAll('"', "'")
    .replace(/[<>#%]/g, encodeURIComponent)}") center / contain no-repeat`;

function icon(file: string) {
  const side = 'calc(1em / var(--letters))';
  const box = { width: side, height: side, flex: 'none', 'vertical-align': '-0.125em' };
  const paths = readFileSync(new URL(file, assets), 'utf8').match(/<(?!\/?svg)[^>]+>/g) ?? [];
  if (!file.startsWith('duotone')) {
    return { display: 'inline-block', ...box, 'background-color': 'currentColor', mask: mask(paths.join('')) };
  }
  // Two inks: the line in the colour of the text, a tint laid slightly beside it.
  const tint = paths.filter((path) => path.includes('opacity='));
  const layer = { content: '""', 'grid-area': '1 / 1' };
  return {
    display: 'inline-grid',
    ...box,
    '&::before': {
      ...layer,
      'background-color': 'var(--icon-tint, var(--art-a))',
      opacity: 'var(--icon-tint-strength, 0.9)',
      mask: mask(`<g transform="translate(12 10)">${tint.join('').replace(/ opacity="[^"]*"/g, '')}</g>`)
    },
    '&::after': {
      ...layer,
      'background-color': 'currentColor',
      mask: mask(paths.filter((path) => !tint.includes(path)).join(''))
    }
  };
}

export default plugin(({ matchUtilities }) => {
  matchUtilities({ icon }, { values: { ...files, ...filesOf(generalIcons) } });
  matchUtilities({ 'tovira-icon': icon }, { values: filesOf(productIcons) });
});

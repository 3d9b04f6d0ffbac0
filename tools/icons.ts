/**
 * Tailwind utilities for icons: `icon-NAME` draws the Phosphor icon NAME (`icon-bell`, `icon-bell-bold`,
 * `icon-bell-fill`, `icon-bell-duotone`), `tovira-icon-NAME` a glyph of the product's own list. An icon is as large as
 * the text around it at the browser's normal text size, and has its colour. Give it no padding: the drawing fills its
 * box, square or not.
 *
 * A utility is only the box: the drawings of all icons would be four times the rest of the style sheet. They travel
 * with the modules that name their classes, so a class must stand in the source whole, and can't come from a record.
 */
import { readdirSync, readFileSync } from 'node:fs';
import plugin from 'tailwindcss/plugin';
import type { Plugin } from 'vite';
import { type Drawing, toRules } from '../src/lib/ui/theme/addIcons.ts';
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

const utilities = { icon: { ...files, ...filesOf(generalIcons) }, 'tovira-icon': filesOf(productIcons) };

function icon(file: string) {
  const side = 'calc(1em / var(--letters))';
  const box = { width: side, height: side, flex: 'none', 'vertical-align': '-0.125em' };
  return file.startsWith('duotone')
    ? { display: 'inline-grid', ...box }
    : { display: 'inline-block', ...box, 'background-color': 'currentColor' };
}

export default plugin(({ matchUtilities }) => {
  for (const [name, values] of Object.entries(utilities)) matchUtilities({ [name]: icon }, { values });
});

const iconClass = /(?<![\w-])([\w-]+:)?(icon|tovira-icon)-([a-z\d-]+)/g;

function readDrawing(file: string): Drawing {
  const shapes = readFileSync(new URL(file, assets), 'utf8').match(/<path [^>]+>/g) ?? [];
  // A path's first move counts from the corner, also when it is written as a relative one.
  const join = (chosen: string[]) =>
    chosen.map((shape) => / d="([^"]+)"/.exec(shape)![1]!.replace(/^m/, 'M0,0m')).join('');
  const tint = shapes.filter((shape) => shape.includes('opacity='));
  const line = join(shapes.filter((shape) => !tint.includes(shape)));
  return file.startsWith('duotone') ? [line, join(tint)] : [line];
}

/** The drawings of the icons that a text names, by their classes: `icon-bell`, `dark:icon-day`. */
export function findDrawings(text: string): Record<string, Drawing> {
  const drawings: Record<string, Drawing> = {};
  for (const [className, variant, utility, name] of text.matchAll(iconClass)) {
    const file = utilities[utility as keyof typeof utilities][name!];
    if (!file) continue;
    if (variant && variant !== 'dark:') throw new Error(`icons: "${className}": only "dark:" can change a drawing.`);
    drawings[className] ??= readDrawing(file);
  }
  return drawings;
}

/** The same as rules, for a page that is read before its script has run. */
export const toIconRules = (text: string) => toRules(Object.entries(findDrawings(text)));

/** Makes every module of ours bring the drawings that it names. */
export const iconDrawings: Plugin = {
  name: 'icon-drawings',
  enforce: 'post',
  applyToEnvironment: ({ name }) => name === 'client' && !process.env.VITEST,
  transform: {
    filter: { id: { include: /\/src\/.*\.(svelte|ts)$/, exclude: /\/node_modules\// }, code: 'icon-' },
    handler(code) {
      // Comments name icons too, as examples.
      const drawings = findDrawings(code.replace(/^\s*(\/\/|\/\*|\* ).*/gm, ''));
      if (!Object.keys(drawings).length) return;
      const call = `import { addIcons } from '/src/lib/ui/theme/addIcons.ts'; addIcons(${JSON.stringify(drawings)});`;
      return { code: `${code}\n${call}`, map: null };
    }
  }
};

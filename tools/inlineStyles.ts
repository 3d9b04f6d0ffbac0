// The style sheet of the whole app is far larger than a page that comes drawn, and a browser paints nothing without it.
// So such a page carries the rules that it uses, and fetches the rest without waiting for it.
import { globSync, readFileSync, writeFileSync } from 'node:fs';
import { dirname, join, posix } from 'node:path';
import type { Adapter } from '@sveltejs/kit';
import { parse } from 'postcss';
import { toIconRules } from './icons.ts';

const sheetLink = /<link href="([^"]+\.css)" rel="stylesheet">/g;

function classesOf(html: string): Set<string> {
  const lists = Array.from(html.matchAll(/ class="([^"]*)"/g), ([, list]) => list!).join(' ');
  return new Set(lists.replaceAll('&amp;', '&').replaceAll('&lt;', '<').replaceAll('&quot;', '"').split(/\s+/));
}

/** The sheet without the utilities that no element has. A utility is the first class that its selector names. */
export function keepUsed(css: string, classes: Set<string>): string {
  const isUsed = (selector: string) => {
    const name = /\.((?:\\.|[\w-])+)/.exec(selector)?.[1];
    return !name || classes.has(name.replace(/\\(.)/g, '$1'));
  };
  const sheet = parse(css);
  sheet.walkAtRules('layer', (layer) => {
    if (layer.params !== 'utilities') return;
    // The app's typefaces stand in the same sheet, and no drawn page is set in them.
    sheet.walkAtRules('font-face', (face) => void face.remove());
    layer.walkRules((rule) => {
      if (!rule.selectors.some(isUsed)) rule.remove();
    });
  });
  return sheet.toString();
}

/** A drawn page has a title of its own, and is there to be read without script, too. */
const revealDrawing = (html: string) =>
  html
    .replace('<title>Tovira</title>', '')
    .replace('</head>', '<noscript><style>#loader-backdrop{display:none}</style></noscript></head>');

/**
 * The empty shell by which newcomers come in carries the whole sheet. That travels while the line would stand idle,
 * until the first files that the page asks for begin to arrive. Members have the sheet in their cache.
 */
const entrance = join('members', 'index.html');

function inlineStyles(folder: string, page: string): void {
  const file = join(folder, page);
  const html = readFileSync(file, 'utf8');
  const isDrawn = html.includes('<main');
  if (!isDrawn && page !== entrance) return;
  const classes = classesOf(html);
  const inlined = html.replace(sheetLink, (_link, address: string) => {
    const whole = readFileSync(join(dirname(file), address), 'utf8');
    const used = isDrawn ? keepUsed(whole, classes) : whole;
    // The link stays in any case: it tells the router that this sheet needs no fetching.
    const loading = used === whole ? 'disabled' : `media="print" onload="this.media='all'"`;
    const rules = used.replaceAll('url(./', `url(${posix.resolve('/', posix.dirname(address))}/`);
    return `<style>${rules}</style><link href="${address}" rel="stylesheet" ${loading}>`;
  });
  const icons = toIconRules([...classes].join(' '));
  const styled = inlined.replace('</head>', `<style>${icons}</style></head>`);
  writeFileSync(file, isDrawn ? revealDrawing(styled) : styled);
}

/** `folder` is where the adapter writes its pages. */
export function withInlineStyles(adapter: Adapter, folder: string): Adapter {
  return {
    ...adapter,
    async adapt(builder) {
      await adapter.adapt(builder);
      for (const page of globSync('**/index.html', { cwd: folder })) inlineStyles(folder, page);
    }
  };
}

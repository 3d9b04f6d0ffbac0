// A page names only the code that it imports outright. What it is sure to ask for next would set out when that has
// run, and the line would stand idle meanwhile. So the pages name that too.
import { globSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Adapter } from '@sveltejs/kit';
import type { Manifest, ManifestChunk } from 'vite';

/** The router draws no page before it has the one for errors. */
const errorPage = 'nodes/1';
/** In the order in which a member's start needs them. */
const memberStart = ['auth', 'firestore'];

/** The files of the chunks with these names, and of all that they import. */
function findFiles(manifest: Manifest, names: string[]): string[] {
  const chunks = new Set<ManifestChunk>();
  function add(chunk: ManifestChunk): void {
    if (chunks.has(chunk)) return;
    chunks.add(chunk);
    for (const key of chunk.imports ?? []) add(manifest[key]!);
  }
  for (const name of names) {
    const chunk = Object.values(manifest).find((one) => one.name === name);
    if (!chunk) throw new Error(`No chunk is named "${name}".`);
    add(chunk);
  }
  return [...chunks].flatMap(({ css = [], file }) => [...css, file]);
}

const toLink = (file: string) =>
  `<link href="/${file}" ${file.endsWith('.css') ? 'rel="preload" as="style" crossorigin' : 'rel="modulepreload"'}>`;

/** A browser asks for few files at a time, in the order of their links, and paints nothing without the style sheets. */
function withSheetsFirst(html: string): string {
  const sheetLink = /<link href="[^"]+" rel="stylesheet">/g;
  const sheets = html.match(sheetLink)?.join('') ?? '';
  return html.replace(sheetLink, '').replace(/<link href="[^"]+" rel="modulepreload">/, (first) => sheets + first);
}

/** What src/app.html says to its readers travels before everything else. */
const withoutComments = (html: string) => html.replace(/^\s*\/\/ .*\n/gm, '').replace(/^ +/gm, '');

/** `folder` is where the adapter writes its pages. */
export function withPreloads(adapter: Adapter, folder: string): Adapter {
  return {
    ...adapter,
    async adapt(builder) {
      await adapter.adapt(builder);
      const manifestFile = join(builder.getClientDirectory(), '.vite/manifest.json');
      const manifest = JSON.parse(readFileSync(manifestFile, 'utf8')) as Manifest;
      for (const page of globSync('**/index.html', { cwd: folder })) {
        const html = readFileSync(join(folder, page), 'utf8');
        if (html.includes('<main')) continue; // It comes drawn, and its pictures need the line more.
        const files = findFiles(manifest, [errorPage, ...(/^app\b/.test(page) ? memberStart : [])]);
        const links = files.filter((file) => !html.includes(file)).map(toLink);
        const named = withSheetsFirst(html).replace('</head>', `${links.join('')}</head>`);
        writeFileSync(join(folder, page), withoutComments(named));
      }
    }
  };
}

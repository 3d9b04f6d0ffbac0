// Which file imports which, for the check that none do so in a circle.
import { existsSync, globSync, readFileSync } from 'node:fs';
import { posix } from 'node:path';

export type Imports = Map<string, string[]>;

/** The project's own files that a source names. Types count too, and what is loaded on demand. */
export const importsIn = (source: string) =>
  Array.from(source.matchAll(/\b(?:from|import|import\()\s*'([.#][^']*)'/g), ([, name]) => name!);

export function readImports(): Imports {
  const aliases: [string, string][] = Object.entries(JSON.parse(readFileSync('package.json', 'utf8')).imports);
  function locate(name: string, importer: string): string {
    if (name.startsWith('.')) return posix.join(posix.dirname(importer), name);
    const [alias, folder] = aliases.find(([alias]) => name.startsWith(alias.slice(0, -1))) ?? ['*', ''];
    return posix.normalize(folder.replace('*', name.slice(alias.length - 1)));
  }
  const files = globSync('{src,backend,tests,tools}/**/*.{ts,svelte}').map((file) => file.replaceAll('\\', '/'));
  return new Map(
    files.map((file) => {
      const names = importsIn(readFileSync(file, 'utf8'));
      return [file, names.map((name) => locate(name, file)).filter((path) => path !== file && existsSync(path))];
    })
  );
}

/** Each circle as "a → b → a". */
export function findCircles(imports: Imports): string[] {
  const circles: string[] = [];
  const done = new Set<string>();
  function visit(file: string, way: string[]): void {
    if (way.includes(file)) return void circles.push([...way.slice(way.indexOf(file)), file].join(' → '));
    if (done.has(file)) return;
    for (const imported of new Set(imports.get(file))) visit(imported, [...way, file]);
    done.add(file);
  }
  for (const file of imports.keys()) visit(file, []);
  return circles;
}

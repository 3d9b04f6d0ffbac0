import { spawnSync } from 'node:child_process';
import { createHash } from 'node:crypto';
import {
  existsSync,
  globSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  statSync,
  utimesSync,
  writeFileSync
} from 'node:fs';
import { brotliCompressSync } from 'node:zlib';

const builds = '.svelte-kit/builds';
const day = 24 * 60 * 60 * 1000;

/** What a build is made of: files and settings. */
function fingerprint(settings: Record<string, string | undefined>): string {
  const files = globSync(
    [
      'src/**/*.*',
      'static/**/*.*',
      'tools/{chunks,icons,inlineStyles,preloads}.ts',
      'vite.config.ts',
      'package-lock.json',
      '.env*'
    ],
    {
      exclude: (name) => name.endsWith('.spec.ts')
    }
  );
  const hash = createHash('sha256').update(JSON.stringify(settings));
  for (const file of files.sort()) if (statSync(file).isFile()) hash.update(`\0${file}\0`).update(readFileSync(file));
  return hash.digest('hex').slice(0, 16);
}

/** As tightly as a host would. That is slow, so only what a start waits for: the backend packs the rest as it goes. */
function compressStart(folder: string): void {
  const pages = ['members', 'app/dashboard'].map((page) => readFileSync(`${folder}/${page}/index.html`, 'utf8'));
  for (const file of new Set(pages.join().match(/_app\/immutable\/[\w./-]+\.(js|css)/g))) {
    writeFileSync(`${folder}/${file}.br`, brotliCompressSync(readFileSync(`${folder}/${file}`)));
  }
}

/**
 * Answers the folder of a build of the present sources, and makes it if there is none. Every state of the sources has
 * a folder of its own: a build never changes under a server or a test that uses it.
 */
export function buildApp({ devPages = false } = {}): string {
  const settings = Object.fromEntries(Object.entries(process.env).filter(([name]) => name.startsWith('PUBLIC_')));
  const DEV_PAGES = devPages ? 'yes' : 'no';
  const folder = `${builds}/${fingerprint({ ...settings, DEV_PAGES })}`;
  if (!existsSync(folder)) {
    console.log('Building the app …');
    const draft = `${folder}-${process.pid}`;
    // Vite refuses a second build of a project lest both write to one folder. This one has its own for all it writes.
    const command = ['node_modules/vite/bin/vite.js', 'build', '--bypass-lock'];
    const { status, stdout, stderr } = spawnSync(process.execPath, command, {
      env: { ...process.env, DEV_PAGES, BUILD_FOLDER: draft },
      encoding: 'utf8'
    });
    rmSync(`${draft}.kit`, { recursive: true, force: true });
    if (status !== 0) {
      rmSync(draft, { recursive: true, force: true });
      throw new Error(`The build failed.\n${stdout}${stderr}`);
    }
    compressStart(draft);
    // Somebody else may have made the same build in the meantime.
    if (existsSync(folder)) rmSync(draft, { recursive: true });
    else renameSync(draft, folder);
  }
  keepBuild(folder);
  removeUnused(builds);
  return folder;
}

/** Removes what nobody has touched for a day. */
export function removeUnused(folder: string): void {
  if (!existsSync(folder)) return;
  for (const name of readdirSync(folder)) {
    const path = `${folder}/${name}`;
    const usedAt = statSync(path, { throwIfNoEntry: false })?.mtimeMs ?? Date.now();
    if (usedAt < Date.now() - day) rmSync(path, { recursive: true, force: true });
  }
}

/** Says that a build is still being used. */
export function keepBuild(folder: string): void {
  utimesSync(folder, new Date(), new Date());
}

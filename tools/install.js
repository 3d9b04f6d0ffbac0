// Installs the packages if some are missing. Plain JavaScript without imports of ours: on a fresh clone this runs on
// whatever Node the machine has; the packages bring the one that everything else runs on.
import { execSync } from 'node:child_process';
import { existsSync, readFileSync } from 'node:fs';

process.chdir(new URL('..', import.meta.url).pathname.replace(/^\/([A-Z]:)/, '$1'));

/** @param {string} file @returns {Record<string, { version: string, optional?: boolean }>} */
const packages = (file) => (existsSync(file) ? JSON.parse(readFileSync(file, 'utf8')).packages : {});

const installed = packages('node_modules/.package-lock.json');
const isComplete =
  existsSync('node_modules/.bin/node') &&
  Object.entries(packages('package-lock.json')).every(
    ([path, { version, optional }]) => !path || installed[path]?.version === version || (optional && !installed[path])
  );
if (!isComplete) {
  console.log('Installing packages …');
  execSync(existsSync('node_modules') ? 'npm install' : 'npm ci', { stdio: 'inherit' });
}

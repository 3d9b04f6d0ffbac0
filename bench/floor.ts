// What no page of ours can beat: an app of the same framework that has one line of text and nothing else.
import { execFileSync } from 'node:child_process';
import { mkdirSync, writeFileSync } from 'node:fs';
import { dirname, join, resolve } from 'node:path';

const folder = '.svelte-kit/floor';

const files = {
  'package.json': '{ "type": "module" }',
  'vite.config.js': `
    import adapter from '@sveltejs/adapter-static';
    import { sveltekit } from '@sveltejs/kit/vite';
    export default { plugins: [sveltekit({ adapter: adapter({ precompress: true }) })] };`,
  'src/app.html': `<!doctype html><html><head><meta name="viewport" content="width=device-width" />%sveltekit.head%</head>
    <body><div>%sveltekit.body%</div></body></html>`,
  'src/routes/+layout.js': 'export const ssr = false; export const prerender = true;',
  'src/routes/+page.svelte': '<main><h1>Nothing else</h1></main>'
};

/** Answers the folder of its build. */
export function buildFloor(): string {
  for (const [name, content] of Object.entries(files)) {
    mkdirSync(dirname(join(folder, name)), { recursive: true });
    writeFileSync(join(folder, name), content);
  }
  execFileSync(process.execPath, [resolve('node_modules/vite/bin/vite.js'), 'build'], { cwd: folder, stdio: 'pipe' });
  return join(folder, 'build');
}

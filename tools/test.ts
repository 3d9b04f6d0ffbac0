// `npm test`: every check and every test. The checks, the unit tests and the build for the browser tests run side by
// side; the browser tests follow with the machine to themselves, as they measure what a person would see.
import { type ChildProcess, spawn } from 'node:child_process';
import { mkdirSync, readFileSync } from 'node:fs';
import type { JSONReport, JSONReportSuite } from '@playwright/test/reporter';
import { browserPath, safariPath } from './browser.ts';
import './endWithParent.ts';

const results = `test-results/npm-test-${process.pid}`;
const running = new Set<ChildProcess>();

function run(name: string, command: string, env: NodeJS.ProcessEnv = {}): Promise<boolean> {
  const started = Date.now();
  return new Promise((resolve) => {
    const child = spawn(command, { shell: true, env: { ...process.env, ...env }, stdio: ['ignore', 'pipe', 'pipe'] });
    running.add(child);
    let output = '';
    for (const stream of [child.stdout, child.stderr])
      stream.setEncoding('utf8').on('data', (text) => (output += text));
    child.on('close', (code) => {
      running.delete(child);
      const seconds = ((Date.now() - started) / 1000).toFixed(1);
      console.log(code === 0 ? `✓ ${name} (${seconds} s)` : `\n✗ ${name} (${seconds} s)\n${output.trim()}\n`);
      resolve(code === 0);
    });
  });
}

type Count = { passed: number; failed: number };

/** A run that ended without its report, or failed without a failed test, counts as one failure. */
function count(isGood: boolean, file: string, read: (report: never) => Count): Count {
  let found: Count = { passed: 0, failed: 0 };
  try {
    found = read(JSON.parse(readFileSync(file, 'utf8')) as never);
  } catch {
    // No report: the runner's output above tells why.
  }
  return isGood ? found : { ...found, failed: Math.max(found.failed, 1) };
}

function findRetried(suites: JSONReportSuite[] = []): string[] {
  return suites.flatMap((suite) => [
    ...suite.specs
      .filter(({ tests }) => tests.some(({ status }) => status === 'flaky'))
      .map(({ file, line, title, tests }) => `${file}:${line} ${title}\n${tests[0]?.results[0]?.error?.message ?? ''}`),
    ...findRetried(suite.suites)
  ]);
}

function end() {
  for (const child of running) child.kill();
  process.exit(130);
}
// With Ctrl+C the terminal tells all of them; they get a moment to put things away.
process.once('SIGINT', () => setTimeout(end, 3000)).once('SIGTERM', end);

process.env.FORCE_COLOR ??= process.stdout.isTTY ? '1' : '0';
mkdirSync(results, { recursive: true });
browserPath();
if (!safariPath()) console.log("Safari's engine was left out: no WebKitWebDriver and Xvfb here.");

const unitReport = `${results}/unit.json`;
const browserReport = `${results}/browser.json`;

// The type checks read what this writes about the routes.
const isSynced = await run('routes', 'svelte-kit sync');
const [isBuilt, areUnitsGood, ...checks] = await Promise.all([
  run('build', 'node tests/helpers/build.ts'),
  run('unit tests', `vitest run --allowOnly=false --reporter=dot --reporter=json --outputFile.json=${unitReport}`),
  run('formatting', 'prettier --check .'),
  run('linter', 'eslint .'),
  run('types', 'svelte-check'),
  run('types of the service worker', 'tsc --noEmit -p src/service-worker'),
  run('dead code', 'knip')
]);
// A moment of bad luck must not stop everybody, but a test that needs its one retry is named below, to be mended.
const playwright = 'playwright test --forbid-only --retries=1 --reporter=dot,json';
const areBrowsersGood =
  isBuilt && (await run('browser tests', playwright, { PLAYWRIGHT_JSON_OUTPUT_FILE: browserReport }));

const unit = count(areUnitsGood, unitReport, (report: { numPassedTests: number; numFailedTests: number }) => ({
  passed: report.numPassedTests,
  failed: report.numFailedTests
}));
const browser = count(areBrowsersGood, browserReport, ({ stats, suites }: JSONReport) => {
  for (const name of findRetried(suites)) console.log(`! Passed only at its second try: ${name}`);
  return { passed: stats.expected + stats.flaky, failed: stats.unexpected };
});
const isClean = isSynced && checks.every(Boolean);
if (!isClean) console.log('Some checks failed: see above.');
console.log(`${unit.passed + browser.passed} passed, ${unit.failed + browser.failed} failed`);
process.exitCode ||= isClean && areUnitsGood && areBrowsersGood ? 0 : 1;

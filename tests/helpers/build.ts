import { buildApp, removeUnused } from '../../tools/build.ts';

/** The build that the workers' backends serve: the production one, with the pages under /dev/. */
export default function build(): void {
  removeUnused('test-results');
  process.env.BUILD_FOLDER ??= buildApp({ devPages: true });
}

if (import.meta.main) build();

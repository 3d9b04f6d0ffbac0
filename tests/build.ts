import { buildApp } from '../tools/build.ts';

/** The build that the workers' backends serve: the production one, with the pages under /dev/. */
export default function build(): void {
  process.env.BUILD_FOLDER ??= buildApp({ devPages: true });
}

if (import.meta.main) build();

/** The page files of the build, as paths from the project's folder; see vite.config.ts. */
declare const __PAGE_FILES__: string[];

/** The page files of the build, as paths from the project's folder; see vite.config.ts. */
declare const __PAGE_FILES__: string[];

declare namespace App {
  interface PageState {
    /** The addresses of the app that lie behind this entry of the history; see `navigation/browserHistory.ts`. */
    trail?: string[];
  }
}

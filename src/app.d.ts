/** The files of the pages for members, as paths from the project's folder; see vite.config.ts. */
declare const __MEMBER_PAGES__: string[];

declare namespace App {
  interface PageState {
    /** The addresses of the app that lie behind this entry of the history; see `navigation/browserHistory.ts`. */
    trail?: string[];
  }
}

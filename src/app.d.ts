/** The files of the pages for members, as paths from the project's folder; see vite.config.ts. */
declare const __MEMBER_PAGES__: string[];

interface Window {
  /** In src/app.html: starts the page anew once it can, if this error says that its first code didn't arrive. */
  awaitCode?(error: unknown): Promise<void> | undefined;
}

declare namespace App {
  /** The members' parts of the frame come with their pages: they are drawn in one go, and no visitor waits for them. */
  interface PageData {
    HeaderMember?: import('svelte').Component;
    NavigationBottom?: import('svelte').Component;
  }

  interface PageState {
    /** The addresses of the app that lie behind this entry of the history; see `navigation/browserHistory.ts`. */
    trail?: string[];
  }
}

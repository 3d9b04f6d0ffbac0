/** Drawn when the app is built, so that it can be read before any script has arrived. */
export const ssr = true;
export const prerender = true;

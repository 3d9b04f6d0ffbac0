/** False while the build draws the start pages. */
export const hasWindow = typeof window !== 'undefined';

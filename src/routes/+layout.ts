/** Every route is a static page of its own: the same empty shell, drawn in the browser. Only the two start pages come drawn. */
export const ssr = false;
/** A route with a part that varies names its pages with `entries`; else it is answered by the page for all others. */
export const prerender = 'auto';
export const trailingSlash = 'always';

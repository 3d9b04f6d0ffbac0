/** Every route is a static page of its own: the same empty shell, drawn in the browser. */
export const ssr = false;
export const prerender = true;
export const trailingSlash = 'always';

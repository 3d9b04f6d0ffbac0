import { error } from '@sveltejs/kit';
import { pages } from '../../../dev/pages.ts';

/** Not part of the published site. */
export const prerender = false;

export async function load({ params }) {
  const names = Object.keys(pages).map((path) => path.slice(2, -'.svelte'.length));
  if (!names.length) error(404, 'Not found');
  // What follows the name is the page's own: it stays mounted while that changes.
  const open = pages[`./${params.page.split('/')[0]}.svelte`];
  return { names, DevPage: open && (await open()).default };
}

import { error } from '@sveltejs/kit';
import { pages } from '../../../dev/pages.ts';

/** Not part of the published site. */
export const prerender = false;

export async function load({ params }) {
  const names = Object.keys(pages).map((path) => path.slice(2, -'.svelte'.length));
  if (!names.length) error(404, 'Not found');
  const open = pages[`./${params.page.replace(/\/$/, '')}.svelte`];
  return { names, DevPage: open && (await open()).default };
}

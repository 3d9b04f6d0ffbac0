/*
 * Redirects to the TV dashboard of the query's `id`, or of an empty one.
 */
import { redirect } from '@sveltejs/kit';
import { tvDashboardPath } from '#navigation/paths.ts';

export function load({ url }: { url: URL }) {
  redirect(302, tvDashboardPath(url.searchParams.get('id') ?? ''));
}

import { redirect } from '@sveltejs/kit';
import { editRoutinePath } from '#navigation/paths.ts';
import type { PageLoad } from './$types';

/** The short address of a routine leads to its form and leaves no trace in the history. */
export const load: PageLoad = ({ params, url }) => redirect(307, editRoutinePath(params.kind) + url.search);

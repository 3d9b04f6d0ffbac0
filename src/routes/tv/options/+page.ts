/*
 * Sends whoever opens the bare options address on to the general options.
 */
import { redirect } from '@sveltejs/kit';
import { paths } from '#navigation/paths.ts';

export const load = () => redirect(302, paths.tvOptionsGeneral);

/*
 * Supplies the string keys of the FAQ page and the web address of the FAQ, which follows the
 * current region store.
 */
import { derived } from 'svelte/store';
import { PUBLIC_SITE_URL } from '$app/env/public';
import { currentWpLag } from '#lib/multi/stores/config.ts';
import { addressOf } from '#lib/multi/utils/build.ts';
import { optionKeys } from '../../components/texts.ts';

export const faqKey = optionKeys('FAQ');
export const faqAddress = derived(currentWpLag, (region) => `${addressOf(PUBLIC_SITE_URL)}/${region}/drex-faq`);

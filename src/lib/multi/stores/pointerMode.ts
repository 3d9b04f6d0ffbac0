import { writable } from 'svelte/store';

/** A mouse or a finger steers, not keys. Only the focus ring writes it, so in a browser it stays false. */
export const isPointerMode = writable(false);

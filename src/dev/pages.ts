import type { Component } from 'svelte';

/** Pages that let people and tests drive what has no screen of its own, by file name. */
export const pages = import.meta.glob<{ default: Component }>('./*.svelte');

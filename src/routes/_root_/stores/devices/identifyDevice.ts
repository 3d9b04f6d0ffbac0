import { writable } from 'svelte/store';

/** Somebody asks from another device which one this is: what it is called, to be shown large until dismissed. */
export const identifyDeviceData = writable<{
  deviceModel?: string;
  deviceName?: string;
  devicePriority?: string;
} | null>(null);

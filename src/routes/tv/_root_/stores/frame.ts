import { writable } from 'svelte/store';
import { persistedSyncStore } from '#lib/multi/reimplement/persistedStore.ts';

/** Until then the wizard stands in place of the home frame. */
export const isStartWizardFinished = persistedSyncStore('tovira-tv.StartWizard.isStartWizardFinished', false);
export const startWizardCurrentStep = writable(0);

export const isSideBarExpanded = writable(false);
/** The seniors whose link needs no announcement any more. */
export const acknowledgedSeniorIds = persistedSyncStore<string[]>('tv.subscriptions.acknowledgedSeniorIds:v1', [], {
  like: ['']
});

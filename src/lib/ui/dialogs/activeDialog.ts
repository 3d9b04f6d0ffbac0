import { addActiveDialogId, removeActiveDialogId } from '#lib/multi/stores/dialog.ts';
import { eventBus } from '#lib/multi/stores/eventBus.ts';

/**
 * Enters an open dialog or popup for the back key, which closes the newest one. Returns what takes it out again:
 * `$effect(() => { if (open) return registerActiveDialog('menu-field', () => (open = false)); })`
 */
export function registerActiveDialog(id: string, close: () => void): () => void {
  addActiveDialogId(id);
  const stopListening = eventBus.on(`closeActiveDialog-[${id}]`, close);
  return () => {
    stopListening();
    removeActiveDialogId(id);
  };
}

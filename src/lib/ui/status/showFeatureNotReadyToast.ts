import { toast } from 'svelte-sonner';

/** For what has a button but no screen yet. */
export function showFeatureNotReadyToast(): void {
  toast.warning('This feature is not ready yet.');
}

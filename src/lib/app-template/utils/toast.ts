import { isNative } from '#lib/multi/utils/native.ts';
import { Toast } from '../plugins/published.ts';

/** A short confirmation: the device's own message in the app, a toast of the page in a browser. */
export async function showConfirmation(text: string, kind: 'success' | 'error' = 'success'): Promise<void> {
  if (isNative) return Toast.show({ text });
  const { toast } = await import('svelte-sonner');
  toast[kind](text);
}

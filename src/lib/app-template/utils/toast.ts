import { toast } from 'svelte-sonner';
import { isNative } from '#lib/multi/utils/native.ts';
import { Toast } from '../plugins/published.ts';

/** A short confirmation: the device's own message in the app, a toast of the page in a browser. */
export async function showConfirmation(text: string): Promise<void> {
  if (isNative) await Toast.show({ text });
  else toast.success(text);
}

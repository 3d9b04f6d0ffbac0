import { toast } from 'svelte-sonner';

export type Progress = { loading: string; success: string };

/** For work that tells of its failures by itself and answers whether it succeeded: after a failure the toast just goes. */
export async function underToast(work: Promise<boolean>, progress?: Progress): Promise<void> {
  if (!progress) return void (await work);
  const id = toast.loading(progress.loading);
  if (await work) toast.success(progress.success, { id });
  else toast.dismiss(id);
}

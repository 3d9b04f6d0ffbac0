import { delay } from './time.ts';

/**
 * For a part that is fetched after its page: `{#await keepTrying(() => import('./Part.svelte'))}`. It comes when the
 * line is back; in Firefox, which never asks again for a file that it once failed to get, after a reload. A bare
 * `import()` that fails there takes the whole page down.
 */
export async function keepTrying<Part>(load: () => Promise<Part>): Promise<Part> {
  for (;;) {
    try {
      return await load();
    } catch {
      await delay(5000); // The page does without it meanwhile.
    }
  }
}

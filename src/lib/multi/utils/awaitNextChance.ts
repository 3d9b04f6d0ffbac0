import { delay } from './time.ts';
import { isPageVisible } from './visibility.ts';

/**
 * For what has failed on the line: until the network returns, or somebody to the page. A line can also return unnoticed,
 * so after this pause it is worth a try, too.
 */
export function awaitNextChance(pause: number): Promise<void> {
  const chances = new AbortController();
  const { signal } = chances;
  return new Promise<void>((resolve) => {
    window.addEventListener('online', () => resolve(), { signal });
    document.addEventListener('visibilitychange', () => isPageVisible() && resolve(), { signal });
    void delay(pause).then(resolve);
  }).finally(() => chances.abort());
}

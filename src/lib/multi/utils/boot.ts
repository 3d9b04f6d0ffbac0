import { timeUnits } from './constants.ts';
import { capitalizeFirst } from './text.ts';
import { delay } from './time.ts';

const bootLog: string[] = [];

/** Records one step of the start; a loader page that defines `addBootLog` may show it as progress. */
export function logBootStep(text: string): void {
  const step = capitalizeFirst(text.toLowerCase());
  bootLog.push(step);
  const show = (globalThis as { addBootLog?: (step: string) => void }).addBootLog;
  show?.(step);
}

/** Lets the page draw once, so that a long start shows its progress. */
export function awaitBootStep(): Promise<void> {
  return new Promise((resolve) => {
    requestAnimationFrame(() => resolve());
    setTimeout(resolve, 100); // A hidden page draws nothing, and must start all the same.
  });
}

/** A step of the start that gets no answer must not keep the page from its user. Here it is waited for no longer. */
export const inStartTime = (step: Promise<unknown> | undefined): Promise<unknown> =>
  Promise.race([step, delay(5 * timeUnits.SECOND)]);

const findLoader = () => document.getElementById('loader-backdrop');

/** Fades out what the page shell shows until the app is there. */
export async function removeBootLoader(): Promise<void> {
  const loader = findLoader();
  if (!loader) return;
  loader.style.opacity = '0';
  await delay(500);
  loader.remove();
}

/** The same before heavy work: once the fade has had its first frame, it goes on however busy the page is. */
export async function startRemovingBootLoader(): Promise<void> {
  const loader = findLoader();
  if (!loader || loader.style.opacity === '0') return;
  void removeBootLoader();
  await awaitBootStep();
  await delay(0);
}

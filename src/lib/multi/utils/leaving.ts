import { timeUnits } from './constants.ts';

/*
 * Safari and Firefox break off a page's requests as soon as they set out to leave it. Those fail while the page is still
 * there, and nobody can say yet whether it really goes: a download and a "tel:" address begin in the same way.
 */

const longestDeparture = 10 * timeUnits.SECOND;
/** So long after its return from the browser's cache does a page still hear what was broken off. */
export const lateFailures = timeUnits.SECOND;

let isLeft = Promise.resolve(false);
let settle: (answer: boolean) => void = () => {};
let timer: ReturnType<typeof setTimeout> | undefined;

/** Whether what fails now does so because the page is left. Known after some seconds, if somebody has set out. */
export const isPageLeft = (): Promise<boolean> => isLeft;

function handleDeparture(): void {
  clearTimeout(timer);
  settle(false);
  isLeft = new Promise((resolve) => (settle = resolve));
  timer = setTimeout(settle, longestDeparture, false);
}

function handleLeft(): void {
  clearTimeout(timer);
  settle(true);
  isLeft = Promise.resolve(true);
}

function handleReturn({ persisted }: PageTransitionEvent): void {
  if (persisted) timer = setTimeout(() => (isLeft = Promise.resolve(false)), lateFailures);
}

if (typeof window !== 'undefined') {
  window.addEventListener('beforeunload', handleDeparture);
  window.addEventListener('pagehide', handleLeft);
  window.addEventListener('pageshow', handleReturn);
}

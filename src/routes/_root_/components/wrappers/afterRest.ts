import { isUserBusy } from '#lib/multi/components/ring/reach.ts';
import { timeUnits } from '#lib/multi/utils/constants.ts';

const rest = 5 * timeUnits.SECOND;
const touches = ['pointerdown', 'pointermove', 'touchmove', 'wheel', 'keydown', 'input', 'focus', 'visibilitychange'];

/**
 * Calls back once when neither screen nor keys have been touched for a while and nobody is in the middle of a text: for
 * what opens by itself and must not lie under a finger that is on its way. Returns the stop function.
 */
export function afterRest(callback: () => void): () => void {
  const listeners = new AbortController();
  let timer: ReturnType<typeof setTimeout>;

  function wait(): void {
    clearTimeout(timer);
    timer = setTimeout(finish, rest);
  }
  function stop(): void {
    clearTimeout(timer);
    listeners.abort();
  }
  function finish(): void {
    if (document.hidden || isUserBusy()) return wait();
    stop();
    callback();
  }

  for (const type of touches) {
    window.addEventListener(type, wait, { capture: true, passive: true, signal: listeners.signal });
  }
  wait();
  return stop;
}

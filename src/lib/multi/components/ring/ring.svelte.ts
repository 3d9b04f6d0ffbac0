/*
 * Holds the look of a focus ring as Svelte state, and measures the focused element anew on each
 * animation frame, so the ring also follows scrolling and layout changes. follow() starts the
 * loop, whose updateRing() moves the ring when the focus has changed and schedules a recovery when
 * the tracked element has left the page. Presses and fades write to the same state through named
 * timers; starting one replaces a pending one of that name.
 */
import { directions, type Direction } from '../../utils/focus.ts';
import { centreFocusedElement, findFocused, findNearestFocusable, windowCentre } from './reach.ts';
import { colorsOf, frameOf, placeholderFrame } from './ringShape.ts';

type Timer = 'recovery' | 'arming' | 'press' | 'fade';

const recoveryDelay = 500;
const armingDelay = 250;
const pressTime = 250;
const pressCooldown = 500;
const fadeTime = 300;

const staysPut = (element?: HTMLElement) => !!element?.hasAttribute('data-no-focus-transition');

/** The ring itself: it follows the focus frame by frame, and finds a new place for a focus that was lost. */
export function createRing() {
  const look = $state({
    frame: '',
    colors: colorsOf(),
    isHidden: false,
    isPressing: false,
    isFadedOut: false,
    hasNoTransition: false,
    exit: undefined as Direction | undefined,
    enter: undefined as Direction | undefined
  });

  let tracked: HTMLElement | undefined;
  let frameRequest: number | undefined;
  let isFading = false;
  // With -Infinity the first press passes the cooldown, however early it comes.
  let lastPress = -Infinity;
  /** One try for each loss of the focus. */
  let hasRecovered = false;
  const timers: Partial<Record<Timer, ReturnType<typeof setTimeout>>> = {};

  function cancel(name: Timer): void {
    clearTimeout(timers[name]);
    timers[name] = undefined;
  }

  function after(name: Timer, milliseconds: number, work: () => void): void {
    cancel(name);
    timers[name] = setTimeout(() => {
      // Cleared before the work runs: updateRing() reads timers.arming as "still waiting", and the
      // work of "fade" starts a timer of the same name, which a later cancel would kill.
      cancel(name);
      work();
    }, milliseconds);
  }

  function placeRing(): void {
    // While faded out, the ring keeps its old frame although `tracked` may already be the next
    // element. An element too small to be framed leaves the last frame in place.
    if (!look.isFadedOut && tracked?.isConnected) look.frame = frameOf(tracked) ?? look.frame;
  }

  /** It glides onto an element that forbids gliding, and then sticks to it. */
  function moveTo(element: HTMLElement): void {
    cancel('arming');
    look.hasNoTransition = staysPut(tracked) && staysPut(element);
    if (staysPut(element) && !staysPut(tracked)) after('arming', armingDelay, () => (look.hasNoTransition = true));
    tracked = element;
    centreFocusedElement(element);
  }

  function recover(): void {
    // The focus may have come back by itself during the delay.
    if (findFocused()) return;
    tracked = undefined;
    findNearestFocusable(windowCentre())?.focus();
    // focus() can fail, or there was nothing to focus. The placeholder then stays, because
    // updateRing() returns early while `tracked` is undefined.
    if (findFocused()) return;
    Object.assign(look, { frame: placeholderFrame(), colors: colorsOf(), isHidden: false });
  }

  function updateRing(): void {
    if (frameRequest === undefined) return;
    const focused = findFocused();
    if (focused) {
      cancel('recovery');
      hasRecovered = false;
    } else if (!tracked?.isConnected) {
      // The flag is set when the timer starts, not when it fires. Otherwise each frame would
      // restart the 500 ms and recover() would never run.
      if (!hasRecovered) after('recovery', recoveryDelay, recover);
      hasRecovered = true;
      return;
    }
    if (focused && focused !== tracked) moveTo(focused);
    else if (!timers.arming && !isFading) look.hasNoTransition = staysPut(tracked);
    // `tracked` is set here: either moveTo() has just taken the focused element, or the old one is
    // still connected and keeps the ring without having the focus.
    look.isHidden = tracked!.hasAttribute('data-hide-focus-outline');
    look.colors = colorsOf(tracked!.dataset.focusOutlineColor);
    placeRing();
  }

  function loop(): void {
    // Requested before the update, because updateRing() does nothing while frameRequest is
    // undefined.
    frameRequest = requestAnimationFrame(loop);
    updateRing();
  }

  /** Follows the focus until the returned function is called. */
  function follow(): () => void {
    loop();
    return () => {
      cancelAnimationFrame(frameRequest!);
      frameRequest = undefined;
      for (const name of Object.keys(timers)) cancel(name as Timer);
      isFading = hasRecovered = false;
      Object.assign(look, { frame: '', isPressing: false, isFadedOut: false, exit: undefined, enter: undefined });
    };
  }

  function press(): void {
    const focused = findFocused();
    if (focused?.hasAttribute('data-no-focus-click-animation')) return;
    const now = performance.now();
    // After an accepted press at 1000 ms, one at 1400 is ignored and one at 1500 counts. Ignored
    // presses do not prolong the wait, since lastPress stays.
    if (focused?.hasAttribute('data-enable-focus-click-cooldown') && now - lastPress < pressCooldown) return;
    lastPress = now;
    look.isPressing = true;
    after('press', pressTime, () => (look.isPressing = false));
  }

  /** Where a list wraps round, the ring leaves at one end and comes in at the other instead of crossing the screen. */
  function fadeOut(exit: Direction): void {
    isFading = true;
    Object.assign(look, { exit, isFadedOut: true });
    after('fade', fadeTime, () => {
      // Read only now, because the loop has meanwhile moved `tracked` to the element at the other
      // end.
      const enter = directions.find((direction) => tracked?.hasAttribute(`data-focus-fade-in-${direction}`));
      // isFadedOut must be false before placeRing(), which would otherwise keep the old frame.
      Object.assign(look, { exit: undefined, enter, isFadedOut: false, hasNoTransition: true });
      placeRing();
      // The jump must have been drawn before the ring may glide again.
      requestAnimationFrame(() =>
        requestAnimationFrame(() => Object.assign(look, { enter: undefined, hasNoTransition: false }))
      );
      after('fade', fadeTime, () => (isFading = false));
    });
  }

  return { look, follow, updateRing, press, fadeOut, isFading: () => isFading };
}

export type Ring = ReturnType<typeof createRing>;

import { get } from 'svelte/store';
import { isPointerMode } from '../../stores/pointerMode.ts';
import { directionOf, type Direction } from '../../utils/focus.ts';
import { createLastFocus } from './lastFocus.ts';
import { findFocused, isTextField } from './reach.ts';
import type { Ring } from './ring.svelte.ts';
import { routeArrowKey } from './routeArrowKey.ts';

/** A held arrow repeats faster than the eye follows. */
const arrowPause = 150;

function movesCaret(element: HTMLElement | undefined, direction: Direction): boolean {
  if (!element || !isTextField(element)) return false;
  return direction === 'left' || direction === 'right' || !element.matches('input');
}

function consume(event: KeyboardEvent): void {
  event.preventDefault();
  event.stopPropagation();
}

/** Steers the focus and the ring by keys, and tells keys from pointers. Returns what stops it. */
export function listenToRemoteControl(ring: Ring, isTv: boolean): () => void {
  const lastFocus = createLastFocus();
  let lastArrow = -Infinity;
  let pointer = { x: 0, y: 0 };

  function handleArrow(event: KeyboardEvent, direction: Direction, origin: HTMLElement): void {
    const fade = `data-${direction}-focus-fade-out`;
    if (origin.hasAttribute(fade) || origin.hasAttribute(`${fade}-${direction}`)) ring.fadeOut(direction);
    const route = routeArrowKey(origin, direction);
    if (!route) return;
    consume(event);
    route.target?.focus();
    if (document.activeElement !== route.target) lastFocus.restoreLastFocus();
  }

  function handleKey(event: KeyboardEvent): void {
    const direction = directionOf(event);
    const isEnter = event.key === 'Enter' || event.code === 'Enter';
    const focused = findFocused();
    if (!isTv && isTextField(focused)) {
      // Typing puts the ring away and never brings it up: the keyboard on a phone's screen sends Enter and arrows too.
      if (!direction && event.key !== 'Tab') isPointerMode.set(true);
      if (get(isPointerMode)) return;
    }
    if (direction || isEnter) isPointerMode.set(false);
    if (get(isPointerMode)) return;
    if (ring.isFading()) return consume(event);
    if (isEnter) ring.press();
    if (direction && !movesCaret(focused, direction)) {
      if (performance.now() - lastArrow < arrowPause) return consume(event);
      lastArrow = performance.now();
    }

    const origin = focused ?? lastFocus.find();
    if (!origin) return lastFocus.restoreLastFocus();
    if (!focused) origin.focus({ preventScroll: true });
    if (direction) handleArrow(event, direction, origin);
  }

  function handleFocus(): void {
    const focused = findFocused();
    if (!focused) return;
    lastFocus.remember(focused);
    // Not at once: the focus may move while a component is being drawn, and no state can change then.
    queueMicrotask(ring.updateRing);
  }

  /** Browsers also report a move when the page scrolls under a resting mouse. */
  function handleMouseMove({ screenX: x, screenY: y }: MouseEvent): void {
    if (x === pointer.x && y === pointer.y) return;
    pointer = { x, y };
    isPointerMode.set(true);
  }

  const listeners = new AbortController();
  const { signal } = listeners;
  // On the window, to be ahead of every focus trap on the document, whenever that was opened.
  window.addEventListener('keydown', handleKey, { signal, capture: true });
  window.addEventListener('focusin', handleFocus, { signal, capture: true });
  window.addEventListener('mousemove', handleMouseMove, { signal, passive: true });
  for (const type of ['mousedown', 'touchstart']) {
    window.addEventListener(type, () => isPointerMode.set(true), { signal, capture: true, passive: true });
  }

  const observer = new MutationObserver(lastFocus.restoreLastFocus);
  observer.observe(document.body, { childList: true, subtree: true });
  handleFocus();
  lastFocus.restoreLastFocus();

  let stopFollowing: (() => void) | undefined;
  const stopWatchingMode = isPointerMode.subscribe((isPointer) => {
    stopFollowing?.();
    stopFollowing = isPointer ? undefined : ring.follow();
  });

  return () => {
    listeners.abort();
    observer.disconnect();
    lastFocus.stop();
    stopWatchingMode();
    stopFollowing?.();
  };
}

/** The focus of dialogs: where it starts, where it returns when one closes, and who may have it while an alarm rings. */
import { focusableSelector } from '#lib/multi/utils/focus.ts';

const layerSelector = '[role="dialog"], [role="alertdialog"]';
const origins = new WeakMap<Element, HTMLElement[]>();

/** A question that interrupts never starts on a button by chance: the next key would answer it. */
export function findFirstFocus(layer: HTMLElement, focusId?: string): HTMLElement | undefined {
  const wished = focusId && layer.querySelector<HTMLElement>(`[data-focus-id="${CSS.escape(focusId)}"]`);
  if (wished) return wished;
  if (layer.getAttribute('role') !== 'alertdialog') {
    return [...layer.querySelectorAll<HTMLElement>(focusableSelector)].find(({ tabIndex }) => tabIndex >= 0);
  }
  const heading = layer.querySelector<HTMLElement>('h1, h2, h3') ?? layer;
  heading.tabIndex = -1;
  heading.style.outline = 'none';
  return heading;
}

/**
 * Notes where the focus is while a layer opens. What was pressed there may be gone when the layer closes, like the
 * button of a question that led to the next one: then the place counts from where that question was opened.
 */
export function rememberFocus(layer: Element): void {
  const focused = document.activeElement;
  if (!(focused instanceof HTMLElement) || layer.contains(focused)) return;
  const outer = focused.closest(layerSelector);
  origins.set(layer, [focused, ...((outer && origins.get(outer)) ?? [])]);
}

/** Whoever went on to another place, such as a newer layer, keeps the focus there. */
export function returnFocus(layer: Element): void {
  const focused = document.activeElement;
  if (focused && focused !== document.body && !layer.contains(focused)) return;
  const isThere = (element: HTMLElement) =>
    element.isConnected &&
    !element.closest('[inert]') &&
    !element.closest(layerSelector)?.matches('[data-state="closed"]');
  origins.get(layer)?.find(isThere)?.focus({ preventScroll: true });
}

/**
 * An alarm has the focus for as long as it rings, also when a dialog opens meanwhile, whose own hold on the focus would
 * otherwise take the keys away from the answers. Returns what lets it go again.
 */
export function holdAlarmFocus(alarm: HTMLElement, handleEscape: () => void): () => void {
  let latest = alarm;

  function handleFocus(event: FocusEvent): void {
    event.stopImmediatePropagation();
    if (event.target instanceof HTMLElement && alarm.contains(event.target)) latest = event.target;
    else (latest.isConnected ? latest : alarm).focus({ preventScroll: true });
  }

  function handleKey(event: KeyboardEvent): void {
    if (event.key !== 'Escape') return;
    event.preventDefault();
    event.stopImmediatePropagation();
    handleEscape();
  }

  // The window hears of it before the document does, where dialogs listen.
  const listeners = new AbortController();
  const options = { capture: true, signal: listeners.signal };
  window.addEventListener('focusin', handleFocus, options);
  window.addEventListener('keydown', handleKey, options);
  return () => listeners.abort();
}

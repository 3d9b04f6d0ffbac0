import { get } from 'svelte/store';
import { isPointerMode } from '../../stores/pointerMode.ts';
import { focusableSelector } from '../../utils/focus.ts';
import { findByFocusId, findFocused, findTopLayer, isUsable } from './reach.ts';

const storageKey = 'tvFocusLast.v1';
const spare = () => window as { tvLastFocus?: string };

function readStored(): string | undefined {
  try {
    return sessionStorage.getItem(storageKey) ?? undefined;
  } catch {
    return spare().tvLastFocus; // Storage is blocked.
  }
}

/** The focus id that had the focus last, to put it back when a redrawing or a reload has lost it. */
export function createLastFocus() {
  let id = readStored();
  let timer: ReturnType<typeof setTimeout> | undefined;

  function remember(element: HTMLElement): void {
    if (!element.dataset.focusId || !element.matches(focusableSelector)) return;
    id = spare().tvLastFocus = element.dataset.focusId;
    try {
      sessionStorage.setItem(storageKey, id);
    } catch {
      // The window keeps it.
    }
  }

  const find = () => (id ? findByFocusId(id, findTopLayer()).find(isUsable) : undefined);

  function restoreLastFocus(): void {
    clearTimeout(timer);
    timer = setTimeout(() => !get(isPointerMode) && !isUsable(findFocused()) && find()?.focus(), 50);
  }

  return { remember, find, restoreLastFocus, stop: () => clearTimeout(timer) };
}

import type { Attachment } from 'svelte/attachments';
import { errorReporter } from './clientError.ts';
import { ActionGroup } from './constants.ts';

const clientError = errorReporter('multi/utils/focus', { actionGroup: ActionGroup.SYSTEM_ERRORS });

const trapFocusableSelector = [
  'a[href]',
  'area[href]',
  'input:not([type="hidden"], [disabled], [aria-hidden])',
  'select:not([disabled], [aria-hidden])',
  'textarea:not([disabled], [aria-hidden])',
  'button:not([disabled], [aria-hidden])',
  'iframe',
  'object',
  'embed',
  '[contenteditable]',
  '[tabindex]:not([tabindex^="-"])'
].join();

/** What a remote control can reach. */
export const focusableSelector = `${trapFocusableSelector}, label`;

export const directions = ['up', 'down', 'left', 'right'] as const;
export type Direction = (typeof directions)[number];

/** The arrow that was pressed. Some remote controls send only a key, others only a code. */
export function directionOf({ key, code }: KeyboardEvent): Direction | undefined {
  return directions.find((direction) => [key, code].some((name) => name?.toLowerCase() === `arrow${direction}`));
}

type Step = (items: HTMLElement[], current: number) => HTMLElement | undefined;

const next: Step = (items, current) => items[(current + 1) % items.length];
const previous: Step = (items, current) => items.at(current < 0 ? -1 : current - 1);

const trapSteps: Record<string, Step> = {
  Tab: next,
  ArrowDown: next,
  'shift+Tab': previous,
  'alt+Tab': previous,
  ArrowUp: previous,
  Home: (items) => items[0],
  End: (items) => items.at(-1)
};

/** The open traps, newest last: only that one acts, and closing it gives the keys back to the one before. */
const traps: HTMLElement[] = [];

function handleTrapKey(event: KeyboardEvent): void {
  const modifiers = ['ctrl', 'meta', 'shift', 'alt'].filter((name) => event[`${name}Key` as 'ctrlKey']);
  const step = trapSteps[[...modifiers, event.key].join('+')];
  const trap = traps.at(-1);
  const isTyping = document.activeElement?.matches('input, textarea') && (event.key === 'Home' || event.key === 'End');
  // `defaultPrevented`: the remote control's own routes went first.
  if (!step || !trap || isTyping || event.defaultPrevented) return;

  event.preventDefault();
  event.stopPropagation();
  const items = [...trap.querySelectorAll<HTMLElement>(trapFocusableSelector)].filter((item) => {
    const { display, visibility } = getComputedStyle(item);
    return display !== 'none' && visibility !== 'hidden';
  });
  step(items, items.indexOf(document.activeElement as HTMLElement))?.focus();
}

/** While the element is there, Tab, the arrows up and down, Home and End move the focus round inside it. */
export const focusTrap: Attachment<HTMLElement> = (element) => {
  if (!traps.length) document.addEventListener('keydown', handleTrapKey, true);
  traps.push(element);
  return () => {
    traps.splice(traps.lastIndexOf(element), 1);
    if (!traps.length) document.removeEventListener('keydown', handleTrapKey, true);
  };
};

interface RequestOptions {
  /** Further attempts, 100 ms apart, after the first one failed. */
  maxRetries?: number;
  /** How long each attempt keeps requests for other elements away. */
  lockDuration?: number;
  /** How long the element may take to appear. */
  waitTimeout?: number;
}

/** The latest request; until then, requests for others are dropped. */
let focusLock = { id: '', lockUntil: 0 };

let claim: { id: string; waiting: (() => void)[] } | undefined;

/**
 * Puts one focus id before all others until the returned function is called. Requests for others wait meanwhile, and go
 * on only if it never got the focus.
 */
export function claimFocus(id: string): (hasFocus: boolean) => void {
  const own: typeof claim = (claim = { id, waiting: [] });
  return (hasFocus) => {
    if (claim === own) claim = undefined;
    if (!hasFocus) for (const goOn of own.waiting) goOn();
  };
}

function requestFocus(
  id: string,
  find: () => HTMLElement | undefined,
  isTarget: (element: EventTarget | null, target: HTMLElement) => boolean,
  { maxRetries = 6, lockDuration = 250, waitTimeout = 1000 }: RequestOptions
): void {
  if (Date.now() < focusLock.lockUntil && focusLock.id !== id && claim?.id !== id) return;
  const start = Date.now();

  function isHeldBack(): boolean {
    if (!claim || claim.id === id) return false;
    claim.waiting.push(lookUp);
    return true;
  }

  function lookUp(): void {
    if (isHeldBack()) return;
    const target = find();
    if (target) take(target);
    else if (Date.now() - start < waitTimeout) setTimeout(lookUp, 50);
  }

  function take(target: HTMLElement): void {
    let retries = 0;
    const lock = (duration: number) => (focusLock = { id, lockUntil: Date.now() + duration });

    let isInsisting = false;

    /**
     * A dialog's own autofocus and the like: the target takes the focus back. If that is answered at once, the target
     * lies under an open dialog, which is right to keep the focus.
     */
    function guard(event: FocusEvent): void {
      if (Date.now() >= focusLock.lockUntil || isInsisting || isTarget(event.target, target)) return;
      event.stopImmediatePropagation();
      isInsisting = true;
      (event.target as HTMLElement).blur();
      target.focus();
      isInsisting = false;
      lock(100);
    }

    function attempt(): void {
      lock(lockDuration);
      if (document.activeElement !== target) (document.activeElement as HTMLElement | null)?.blur();
      target.focus();
      if (document.activeElement !== target && retries++ < maxRetries) setTimeout(attempt, 100);
      else document.removeEventListener('focusin', guard, true);
    }

    document.addEventListener('focusin', guard, true);
    attempt();
  }

  if (!isHeldBack()) setTimeout(lookUp, 100);
}

/** Focuses the element with this `data-focus-id` as soon as it is there and takes the focus. */
export function focusElement({ focusId, ...options }: { focusId: string } & RequestOptions): void {
  try {
    const find = () => document.querySelector<HTMLElement>(`[data-focus-id="${CSS.escape(focusId)}"]`) ?? undefined;
    const isTarget = (element: EventTarget | null) => (element as HTMLElement).dataset.focusId === focusId;
    requestFocus(focusId, find, isTarget, options);
  } catch (error) {
    throw clientError(error, 'focusElement', 'FOCUS_ELEMENT', { params: { focusId, ...options } });
  }
}

/** Focuses the first element of the group with this `data-container-focus-id`, or the one marked to be first. */
export function focusContainerElement({
  containerFocusId,
  ...options
}: { containerFocusId: string } & RequestOptions): void {
  try {
    const find = () => {
      const group = document.querySelector(`[data-container-focus-id="${CSS.escape(containerFocusId)}"]`);
      const candidates = [...(group?.querySelectorAll<HTMLElement>(focusableSelector) ?? [])].filter(
        (element) => !element.hasAttribute('disabled') && element.getClientRects().length
      );
      return candidates.find((element) => element.dataset.containerFirstFocus === 'true') ?? candidates[0];
    };
    requestFocus(containerFocusId, find, (element, target) => element === target, options);
  } catch (error) {
    throw clientError(error, 'focusContainerElement', 'FOCUS_CONTAINER_ELEMENT', {
      params: { containerFocusId, ...options }
    });
  }
}

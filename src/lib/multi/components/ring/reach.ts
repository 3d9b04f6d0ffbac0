/** What a remote control can reach, and where it lies. */

export interface Point {
  x: number;
  y: number;
}

const layerSelector = 'dialog[open], [role="dialog"], [role="alertdialog"], [data-popover-content]';
const textFieldSelector =
  'textarea, [contenteditable], input:not([type="button"], [type="submit"], [type="checkbox"], [type="radio"], [type="range"], [type="color"], [type="file"])';
const recoverableSelector = 'button, [href], input, select, textarea, [tabindex]:not([tabindex="-1"])';
/** Anything narrower or lower is not meant to be seen. */
const smallestSide = 2;

export const isVisibleBox = ({ width, height }: DOMRect) => width >= smallestSide && height >= smallestSide;
export const windowCentre = (): Point => ({ x: innerWidth / 2, y: innerHeight / 2 });

export function centreOf(element: Element): Point {
  const { left, top, width, height } = element.getBoundingClientRect();
  return { x: left + width / 2, y: top + height / 2 };
}

/** The element that has the focus; nothing when it lies on the page as a whole. */
export function findFocused(): HTMLElement | undefined {
  const element = document.activeElement;
  if (element !== document.body && element !== document.documentElement) return (element as HTMLElement) ?? undefined;
}

export const isTextField = (element?: Element) => !!element?.matches(textFieldSelector);

export function isUsable(element: Element | undefined): element is HTMLElement {
  return !!element?.getClientRects().length && !element.matches(':disabled, [aria-hidden="true"], [hidden]');
}

export function findByFocusId(id: string, within: ParentNode = document): HTMLElement[] {
  return [...within.querySelectorAll<HTMLElement>(`[data-focus-id="${CSS.escape(id)}"]`)];
}

/** The topmost open dialog, popup or alarm, else the page: what lies beneath must not get the focus. */
export function findTopLayer(): Element {
  const levelOf = (layer: Element) =>
    layer.matches('dialog') ? Number.MAX_SAFE_INTEGER : Number(getComputedStyle(layer).zIndex) || 0;
  const layers = [...document.querySelectorAll(layerSelector)].filter(
    (layer) => !layer.matches('[data-state="closed"]') && layer.getClientRects().length
  );
  return layers.sort((a, b) => levelOf(a) - levelOf(b)).at(-1) ?? document.body;
}

/** The lock and dialogs that the back key can't close have no id; and a typed space would press a new dialog's button. */
export const isUserBusy = (): boolean => findTopLayer() !== document.body || isTextField(findFocused());

/** Of two that are as near, the earlier one. */
export function findNearest(elements: HTMLElement[], point: Point): HTMLElement | undefined {
  let nearest: HTMLElement | undefined;
  let shortest = Infinity;
  for (const element of elements) {
    const { x, y } = centreOf(element);
    const distance = (x - point.x) ** 2 + (y - point.y) ** 2;
    if (distance < shortest) [nearest, shortest] = [element, distance];
  }
  return nearest;
}

export function findNearestFocusable(point: Point): HTMLElement | undefined {
  const candidates = [...findTopLayer().querySelectorAll<HTMLElement>(recoverableSelector)].filter(
    // Drawings have an `href` too.
    (element) => element instanceof HTMLElement && isUsable(element) && isVisibleBox(element.getBoundingClientRect())
  );
  return findNearest(candidates, point);
}

/** Scrolls everything around the element so that it stands in the middle. */
export function centreFocusedElement(element: HTMLElement): void {
  if (element.hasAttribute('data-handle-scroll-focus-natively') || !element.getClientRects().length) return;
  const scrolls = (overflow: string) => overflow === 'auto' || overflow === 'scroll';

  for (let outer = element.parentElement; outer && outer !== document.documentElement; outer = outer.parentElement) {
    const { overflowX, overflowY } = getComputedStyle(outer);
    const isTall = scrolls(overflowY) && outer.scrollHeight > outer.clientHeight;
    const isWide = scrolls(overflowX) && outer.scrollWidth > outer.clientWidth;
    if (isTall) outer.scrollTop += centreOf(element).y - centreOf(outer).y;
    if (isWide) outer.scrollLeft += centreOf(element).x - centreOf(outer).x;
  }

  if (element.closest(layerSelector)) return; // Only the page behind it would move.
  const left = centreOf(element).x - windowCentre().x;
  const top = centreOf(element).y - windowCentre().y;
  if (Math.abs(left) > 1 || Math.abs(top) > 1) window.scrollBy({ left, top, behavior: 'instant' });
}

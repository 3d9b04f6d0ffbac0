import { focusableSelector, type Direction } from '../../utils/focus.ts';
import { centreOf, findByFocusId, findNearest, isUsable } from './reach.ts';

const idsOf = (origin: HTMLElement, attribute: string) => origin.getAttribute(attribute)?.match(/[^\s,]+/g) ?? [];

function findEntry(container: Element, origin: HTMLElement): HTMLElement | undefined {
  const candidates = [...container.querySelectorAll<HTMLElement>(focusableSelector)].filter(isUsable);
  const first =
    !origin.hasAttribute('data-disable-next-container-first-focus') &&
    candidates.find((element) => element.dataset.containerFirstFocus === 'true');
  return first || findNearest(candidates, centreOf(origin));
}

/**
 * Where the attributes of an element send an arrow. Nothing when they name nothing that exists: the key is then the
 * page's and the web view's. A route without a `target` uses the key up all the same.
 */
export function routeArrowKey(origin: HTMLElement, direction: Direction): { target?: HTMLElement } | undefined {
  const elements = idsOf(origin, `data-${direction}-focus-id`).flatMap((id) => findByFocusId(id));
  if (elements.length) return { target: elements.find(isUsable) };

  const containers = idsOf(origin, `data-${direction}-container-focus-id`).flatMap(
    (id) => document.querySelector(`[data-container-focus-id="${CSS.escape(id)}"]`) ?? []
  );
  if (containers.length) return { target: containers.map((one) => findEntry(one, origin)).find(Boolean) };
}

import { directions, type Direction } from '#lib/multi/utils/focus.ts';
import { focusAttributes, type FocusIds } from '#ui/actions/focusAttributes.ts';

interface Arrangement extends Omit<FocusIds, 'focusId'> {
  /** 1 is a list from top to bottom, as many as there are ids a row. */
  columns?: number;
  /** The arrows that lead from one end round to the other. */
  wraps?: Direction[];
}

/** "tile-0", "tile-1" … */
export const numberedIds = (prefix: string, count: number): string[] =>
  Array.from({ length: count }, (_, index) => prefix + index);

/**
 * The focus attributes of one control among those of a list, a row or a grid. At an edge an arrow leads where the
 * arrangement says (`upFocusId`, `leftContainerFocusId` …), and otherwise nowhere.
 *
 *   <button {...neighbours(ids, index, { columns: 4, leftContainerFocusId: 'container-sidebar' })}>
 */
export function neighbours(
  ids: string[],
  index: number,
  { columns = 1, wraps = [], ...edges }: Arrangement = {}
): Record<string, string | undefined> {
  const column = index % columns;
  const isInLastRow = index - column + columns >= ids.length;
  const beside = {
    up: ids[index - columns],
    // The last row may be short.
    down: isInLastRow ? undefined : (ids[index + columns] ?? ids.at(-1)),
    left: column > 0 ? ids[index - 1] : undefined,
    right: column < columns - 1 ? ids[index + 1] : undefined
  };
  const routes: FocusIds = { ...edges, focusId: ids[index] };
  const fades: Record<string, string> = {};

  for (const direction of directions) {
    const [element, container] = [`${direction}FocusId`, `${direction}ContainerFocusId`] as const;
    const otherEnd = direction === 'up' || direction === 'left' ? ids.at(-1) : ids[0];
    const isWrapping = wraps.includes(direction);
    if (beside[direction]) [routes[element], routes[container]] = [beside[direction], undefined];
    else if (isWrapping) routes[element] = otherEnd;
    else if (!routes[element] && !routes[container]) routes[element] = ids[index];

    if (!isWrapping || ids.length < 2) continue;
    if (!beside[direction]) fades[`data-${direction}-focus-fade-out-${direction}`] = 'true';
    if (ids[index] === otherEnd) fades[`data-focus-fade-in-${direction}`] = 'true';
  }
  return { ...focusAttributes(routes), ...fades };
}

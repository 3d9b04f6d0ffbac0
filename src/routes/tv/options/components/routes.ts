import { neighbours } from '#tv/remote/neighbours.ts';
import { focusAttributes } from '#ui/actions/focusAttributes.ts';

export type FocusMarks = Record<string, string | undefined>;

interface Ways {
  up?: string;
  down?: string;
  left?: string;
  right?: string;
  isFirst?: boolean;
  /** Down leads round to the top of the page. */
  isLast?: boolean;
  /** Where the page is entered again from its end. */
  isTop?: boolean;
}

export type Arrangement = Parameters<typeof neighbours>[2] & {
  /** Down from the last row leads round to this control at the top of the page. */
  top?: string;
};

const sideBar = 'container-option-sidebar';

/** The focus attributes of a page's controls. Left ends in the side bar; Back leads there, or to the page above. */
export function routesOf(backTo?: string) {
  const back = {
    'data-back-goto': backTo,
    'data-back-container-focus-id': backTo ? 'container-option-content' : sideBar
  };
  return {
    one: (focusId: string, { up, down, left, right, isFirst, isLast, isTop }: Ways = {}): FocusMarks => ({
      ...back,
      ...focusAttributes({
        focusId,
        upFocusId: up,
        downFocusId: down,
        leftFocusId: left,
        rightFocusId: right,
        leftContainerFocusId: sideBar,
        isContainerFirstFocus: isFirst
      }),
      'data-down-focus-fade-out-down': isLast ? 'true' : undefined,
      'data-focus-fade-in-down': isTop ? 'true' : undefined
    }),
    among(ids: string[], index: number, { top, ...arrangement }: Arrangement = {}): FocusMarks {
      const marks = neighbours(ids, index, { leftContainerFocusId: sideBar, downFocusId: top, ...arrangement });
      const isLast = top && marks['data-down-focus-id'] === top;
      return { ...back, ...marks, ...(isLast && { 'data-down-focus-fade-out-down': 'true' }) };
    }
  };
}
export type Routes = ReturnType<typeof routesOf>;

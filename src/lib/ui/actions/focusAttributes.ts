/** Where the arrow keys of a remote control lead from a control: focus ids of elements, or of groups of them. */
export interface FocusIds {
  focusId?: string;
  upFocusId?: string;
  downFocusId?: string;
  leftFocusId?: string;
  rightFocusId?: string;
  upContainerFocusId?: string;
  downContainerFocusId?: string;
  leftContainerFocusId?: string;
  rightContainerFocusId?: string;
  backContainerFocusId?: string;
  /** The group's element that takes the focus first. */
  isContainerFirstFocus?: boolean;
}

/** The same as attributes: `{ upFocusId: 'save' }` becomes `data-up-focus-id="save"`. */
export function focusAttributes({ isContainerFirstFocus, ...ids }: FocusIds): Record<string, string | undefined> {
  const attributes = Object.entries(ids).map(([name, id]) => [
    `data-${name.replace(/[A-Z]/g, (letter) => `-${letter.toLowerCase()}`)}`,
    id || undefined
  ]);
  return {
    ...Object.fromEntries(attributes),
    'data-container-first-focus': isContainerFirstFocus ? 'true' : undefined
  };
}

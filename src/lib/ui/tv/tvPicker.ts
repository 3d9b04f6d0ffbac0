import type { HTMLButtonAttributes } from 'svelte/elements';

/** All further attributes, such as the routes of the remote control, go to the button and never to the panel. */
export interface TvPickerProps extends Omit<HTMLButtonAttributes, 'value' | 'class' | 'disabled' | 'onkeydown'> {
  focusId?: string;
  popoverContentClass?: string;
  class?: string;
}

export interface TvPickerItem<Value = unknown> {
  value: Value;
  /** A string key or a text, like `sublabel`. */
  label: string;
  /** A warning that shows beside the panel while the item is pointed at. */
  sublabel?: string;
  /** The keys stop on it, so that its warning can be read, but it can't be chosen. */
  disabled?: boolean;
}

/** Measures of a wheel, in pixels. */
export interface TvWheelSize {
  width: number;
  rowsShown: number;
  rowHeight: number;
  fade: number;
  text: number;
  pendingText: number;
  pendingWeight: number;
}

export const tvWheelSizes = {
  few: { width: 471, rowsShown: 5, rowHeight: 40, fade: 80, text: 24, pendingText: 27, pendingWeight: 600 },
  many: { width: 471, rowsShown: 9, rowHeight: 34, fade: 136, text: 22, pendingText: 25, pendingWeight: 600 },
  numbers: { width: 90, rowsShown: 5, rowHeight: 40, fade: 40, text: 22, pendingText: 29, pendingWeight: 700 }
} satisfies Record<string, TvWheelSize>;

const mostRows = 2000;

export function rangeItems(min: number, max: number, step: number, unit: string): TvPickerItem<number>[] {
  const count = Math.floor((max - min) / step) + 1;
  if (count > mostRows) console.warn('TvRangePicker: Range too large, capping items.');
  // Without a step all rows would be the same.
  return Array.from({ length: step ? Math.min(count, mostRows) : 1 }, (_, index) => {
    const value = Math.round((min + index * step) * 10_000) / 10_000;
    return { value, label: `${value}${unit}` };
  });
}

/** The row that Up (-1) or Down (1) leads to. A value that is no row (-1) counts as the first one. */
export function stepRow(index: number, direction: -1 | 1, count: number): number {
  return Math.max(0, Math.min(Math.max(index, 0) + direction, count - 1));
}

/** The rows of a wheel and what lies where. Positions are pixels from the top of the first row. */

export interface WheelRow<Value = unknown> {
  label: string;
  value?: Value;
  /** A heading or a gap between options can't be chosen. */
  kind?: 'option' | 'group' | 'gap';
  /** A picture's address or an icon class. */
  icon?: string;
}

/** A row for each whole number from the first to the last. */
export function numberRows(first: number, last: number, label: (value: number) => string): WheelRow<number>[] {
  return Array.from({ length: Math.max(0, last - first + 1) }, (_, index) => ({
    label: label(first + index),
    value: first + index
  }));
}

const isOption = (row: WheelRow | undefined) => !!row && (row.kind ?? 'option') === 'option';

/** Where each row begins. A gap may be negative: then its neighbours overlap. */
export function rowOffsets(rows: readonly WheelRow[], rowHeight: number, gapHeight = 0): number[] {
  let offset = 0;
  return rows.map((row) => {
    const start = offset;
    offset += row.kind === 'gap' ? gapHeight : rowHeight;
    return start;
  });
}

/** The row that stands in the band when the list is scrolled so far. */
export function rowInBand(offsets: readonly number[], scrollTop: number): number {
  const next = offsets.findIndex((offset, index) => ((offsets[index + 1] ?? Infinity) + offset) / 2 > scrollTop);
  return next < 0 ? offsets.length - 1 : next;
}

/** The row at a point of the list; of two that overlap, the later one. */
export function rowAt(offsets: readonly number[], position: number): number {
  return Math.max(
    0,
    offsets.findLastIndex((offset) => offset <= position)
  );
}

/** The row itself or the option closest to it, rather the one below; -1 when there is none. */
export function nearestOption(rows: readonly WheelRow[], index: number): number {
  for (let distance = 0; distance < rows.length; distance++) {
    if (isOption(rows[index + distance])) return index + distance;
    if (isOption(rows[index - distance])) return index - distance;
  }
  return -1;
}

/** One option further up (-1) or down (1), over headings and gaps; at the end of the list the same row. */
export function stepOption(rows: readonly WheelRow[], index: number, direction: number): number {
  for (let next = index + direction; next >= 0 && next < rows.length; next += direction) {
    if (isOption(rows[next])) return next;
  }
  return index;
}

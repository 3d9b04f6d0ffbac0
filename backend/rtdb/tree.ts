// The data of the realtime database: one tree of plain values.

export type Tree = { [key: string]: unknown };

const isBranch = (value: unknown): value is Tree => typeof value === 'object' && value !== null;

export const segmentsOf = (path: string) => path.split('/').filter(Boolean);

/** The tree with the value at that place; null removes what is there and every branch that this leaves empty. */
export function withValue(tree: unknown, [key, ...rest]: string[], value: unknown): unknown {
  if (key === undefined) return isBranch(value) && !Object.keys(value).length ? null : value;
  const { [key]: old, ...others } = isBranch(tree) ? tree : {};
  const child = withValue(old, rest, value);
  const changed = child === null || child === undefined ? others : { ...others, [key]: child };
  return Object.keys(changed).length ? changed : null;
}

/** Fills in what only the server knows: its time, which the client sends as `{".sv": "timestamp"}`. */
export function resolveServerValues(value: unknown, now: number): unknown {
  if (!isBranch(value)) return value;
  if (value['.sv'] === 'timestamp') return now;
  return Object.fromEntries(Object.entries(value).map(([key, child]) => [key, resolveServerValues(child, now)]));
}

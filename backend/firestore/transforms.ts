import type { Transform } from './store.ts';
import { compareValues, listOf } from './values.ts';

type Apply = Transform['apply'];

const isIn = (list: readonly unknown[], value: unknown) => list.some((other) => compareValues(other, value) === 0);

/** What can be done to a field on the server, where the value before and the time are known. */
export const transforms = {
  serverTime: ((_old, now) => now) satisfies Apply,
  increment:
    (by: number): Apply =>
    (old) =>
      typeof old === 'number' ? old + by : by,
  union:
    (values: readonly unknown[]): Apply =>
    (old) =>
      Object.freeze(
        values.reduce<unknown[]>((list, value) => (isIn(list, value) ? list : [...list, value]), [...listOf(old)])
      ),
  remove:
    (values: readonly unknown[]): Apply =>
    (old) =>
      Object.freeze(listOf(old).filter((value) => !isIn(values, value)))
};

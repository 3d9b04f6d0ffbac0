import type { Context } from '../context.ts';

/** Makes the occurrences of routines, rings them, and answers what people do. Started once, after the data is there. */
export function startCare(_context: Context): void {}

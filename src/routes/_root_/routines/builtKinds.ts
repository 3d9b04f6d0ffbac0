import type { RoutineTypeCode } from '#stores/records/types.ts';

/** The kinds that have a form. Their pages share one route, and every page of the app loads this list. */
export const builtKinds = ['medication', 'daily-habit'] as const satisfies RoutineTypeCode[];
export type BuiltKind = (typeof builtKinds)[number];

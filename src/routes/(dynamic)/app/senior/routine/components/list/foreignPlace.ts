import { foreignTime } from '#stores/records/clocks.ts';
import type { Routine } from '#stores/records/types.ts';

/** " Berlin time ·", to follow the hour of a routine that rings by another clock than that of the person on screen. */
export function foreignPlace({ timezone }: Routine): string {
  const time = foreignTime(timezone);
  return time && ` ${time} ·`;
}

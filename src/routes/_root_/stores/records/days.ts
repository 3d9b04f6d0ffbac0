/** The local day of a moment, from midnight to its last millisecond. */
export function localDay(moment: Date): { start: Date; end: Date } {
  const start = new Date(moment);
  start.setHours(0, 0, 0, 0);
  const end = new Date(moment);
  end.setHours(23, 59, 59, 999);
  return { start, end };
}

/** The local midnight with which the day began that lies so many days before today. */
export function midnightDaysAgo(days: number): Date {
  const { start } = localDay(new Date());
  start.setDate(start.getDate() - days);
  return start;
}

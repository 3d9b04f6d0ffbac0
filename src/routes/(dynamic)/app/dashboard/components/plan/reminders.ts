import { toMillis } from '#stores/records/times.ts';
import { isNote, type PlanItem } from './items.ts';

const dueOf = ({ schedule }: PlanItem) => toMillis(schedule.scheduledTime);
const isCheckIn = ({ routine }: PlanItem) => routine?.routineTypeCode === 'safety-check-in';

/** What a day still asks for, in the order in which it is due. */
export const listPending = (items: PlanItem[]): PlanItem[] =>
  items.filter((item) => !isNote(item) && ['upcoming', 'active', 'snoozed'].includes(item.schedule.status));

/** The one reminder that the card asks about: what rings, was put off or comes next; else the earliest left behind. */
export function pickCurrent(pending: PlanItem[], now = Date.now()): PlanItem | undefined {
  const isDue = ({ schedule }: PlanItem) => schedule.status !== 'upcoming';
  // A check-in stays open for hours between its attempts, and must not hide a dose meanwhile.
  const urgent = pending.find((item) => isDue(item) && dueOf(item) <= now && !isCheckIn(item));
  return urgent ?? pending.find((item) => dueOf(item) >= now || isDue(item)) ?? pending[0];
}

/** The other reminders, the latest first: the next one stands right above the card. */
export const listOthers = (pending: PlanItem[], current: PlanItem | undefined): PlanItem[] =>
  pending.filter((item) => item !== current).sort((one, other) => dueOf(other) - dueOf(one));

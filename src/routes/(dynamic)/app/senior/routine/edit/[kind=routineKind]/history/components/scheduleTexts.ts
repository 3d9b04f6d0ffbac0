import { capitalizeFirst } from '#lib/multi/utils/text.ts';
import { fullTime } from '#page/fullTime.ts';
import type { ScheduleStatus, Time, UserAction } from '#stores/records/types.ts';
import type { Hue } from '#ui/theme/look.ts';

/** What can be chosen by hand. */
export const statuses: { value: ScheduleStatus; label: string; color: Hue; iconClass: string }[] = [
  { value: 'upcoming', label: 'Upcoming', color: 'gray', iconClass: 'icon-alarm-duotone' },
  { value: 'active', label: 'Active', color: 'orange', iconClass: 'icon-bell-ringing-duotone' },
  { value: 'snoozed', label: 'Snoozed', color: 'yellow', iconClass: 'icon-bell-z-duotone' },
  { value: 'executed', label: 'Executed', color: 'green', iconClass: 'icon-flag-checkered-duotone' },
  { value: 'timeout', label: 'Timeout', color: 'orange', iconClass: 'icon-hourglass-low-duotone' },
  { value: 'failed', label: 'Failed', color: 'red', iconClass: 'icon-warning-duotone' }
];

export const userActions: { value: UserAction; label: string; iconClass: string }[] = [
  { value: 'none', label: 'None', iconClass: 'icon-minus-circle-bold text-faint' },
  { value: 'taken', label: 'Taken', iconClass: 'icon-check-circle-fill text-green-600 dark:text-green-400' },
  { value: 'skipped', label: 'Skipped', iconClass: 'icon-skip-forward-circle-fill text-faint' },
  { value: 'lost', label: 'Lost', iconClass: 'icon-question-fill text-on-later' },
  { value: 'failed', label: 'Failed', iconClass: 'icon-x-circle-fill text-error' }
];

/** A value that can't be chosen, such as "cancelled" or "later", has its own name and the look of the first one. */
export const findChoice = <Choice extends { value: string; label: string }>(choices: Choice[], value: string): Choice =>
  choices.find((choice) => choice.value === value) ?? { ...choices[0]!, label: capitalizeFirst(value) };

/** A time that an old record holds as text reads as none. */
export const formatMoment = (time: Time | null | undefined, options?: Parameters<typeof fullTime>[1]): string =>
  fullTime(typeof time === 'string' ? null : time, options);

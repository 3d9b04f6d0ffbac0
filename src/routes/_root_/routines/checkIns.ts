interface CheckInWindow {
  value: string;
  label: string;
  emoji: string;
  iconClass: string;
  description: string;
  badge?: string;
  /** It rings at the start; the end is only told. Neither for a check-in at a set time. */
  start?: string;
  end?: string;
}

// prettier-ignore
export const checkInWindows: CheckInWindow[] = [
  { value: 'morning', label: 'Morning', emoji: '🌅', iconClass: 'icon-sun-horizon-duotone', description: 'Between 07:00 – 10:00', badge: 'Popular', start: '07:00', end: '10:00' },
  { value: 'afternoon', label: 'Afternoon', emoji: '☀️', iconClass: 'icon-sun-duotone', description: 'Around 13:00 – 15:00', start: '13:00', end: '15:00' },
  { value: 'evening', label: 'Evening', emoji: '🌙', iconClass: 'icon-moon-stars-duotone', description: 'Around 18:30 – 21:00', start: '18:30', end: '21:00' },
  { value: 'specific-time', label: 'Specific time', emoji: '⏰', iconClass: 'icon-alarm-duotone', description: "I'll choose the exact hour" }
];

export const findCheckInWindow = (value: string | undefined) => checkInWindows.find((one) => one.value === value);

/** "🌅 Morning 07:00–10:00"; nothing where the time says it. */
export function checkInSpanText(value: string | undefined): string | undefined {
  const window = findCheckInWindow(value);
  return window?.start && `${window.emoji} ${window.label} ${window.start}–${window.end}`;
}

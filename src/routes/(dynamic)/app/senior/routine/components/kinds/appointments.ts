/** The chips only tell of the reminders; the backend makes them from the value. */
export const appointmentReminderTemplates = [
  {
    value: 'casual',
    label: 'Casual',
    description: 'Low urgency — appointment is months away.',
    chips: ['7 days', '1 day', 'Morning of']
  },
  {
    value: 'standard',
    emoji: '🌅',
    iconClass: 'icon-sun-horizon-duotone',
    label: 'Standard',
    description: 'Typical visit in the next few weeks.',
    badge: 'Popular',
    chips: ['30 days', '7 days', '2 days', 'Morning of', '2 hrs before']
  },
  {
    value: 'important',
    label: 'Important',
    description: 'Requires preparation — fasting, test results, etc.',
    badge: 'Recommended',
    chips: ['30 days', '14 days', '7 days', '3 days daily', '1 day 2x', 'Morning of', '1 hr before']
  },
  {
    value: 'far-away',
    label: 'Far Away',
    description: 'Specialist booked 2–6 months in advance.',
    badge: 'Popular',
    chips: ['Every 30d', 'Every 7d', 'Every 2d', '1 day 2x', 'Morning + 1 hr']
  },
  {
    value: 'surgery-major',
    label: 'Surgery / Major',
    description: 'Procedure requiring maximum awareness.',
    badge: 'High priority',
    chips: ['Every 14d', 'Every 3d', 'Daily last 7d', '2x/day last 2d', 'Every 2h day-of']
  }
];

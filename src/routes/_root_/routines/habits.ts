/** `label` stands in the form and becomes the routine's title; `summaryLabel` stands in the list. */
// prettier-ignore
export const habitCategories = [
  { value: 'hydration', label: 'Hydration', summaryLabel: 'Hydration', emoji: '💧', icon: 'icon-drop-duotone' },
  { value: 'short-walk', label: 'Short walk', summaryLabel: 'Short Walk', emoji: '🚶', icon: 'icon-person-simple-walk-duotone' },
  { value: 'morning-routine', label: 'Morning routine', summaryLabel: 'Morning Routine', emoji: '☀️', icon: 'icon-sun-duotone' },
  { value: 'stretch', label: 'Stretch', summaryLabel: 'Stretch', emoji: '🧘', icon: 'icon-person-simple-tai-chi-duotone' },
  { value: 'meal', label: 'Meal', summaryLabel: 'Meal', emoji: '🍽️', icon: 'icon-fork-knife-duotone' },
  { value: 'rest-sleep', label: 'Rest / Sleep', summaryLabel: 'Rest / Sleep', emoji: '😴', icon: 'icon-bed-duotone' },
  { value: 'custom', label: 'Custom', summaryLabel: 'Custom Habit', emoji: '✏️', icon: 'icon-pencil-simple-duotone' }
];

/** Nothing for a category that this version doesn't know. */
export const findHabit = (value: string | undefined) => habitCategories.find((habit) => habit.value === value);

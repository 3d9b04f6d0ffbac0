export const habitCategories = [
  { value: 'hydration', label: 'Hydration', emoji: '💧', icon: 'icon-drop-duotone' },
  { value: 'short-walk', label: 'Short walk', emoji: '🚶', icon: 'icon-person-simple-walk-duotone' },
  { value: 'morning-routine', label: 'Morning routine', emoji: '☀️', icon: 'icon-sun-duotone' },
  { value: 'stretch', label: 'Stretch', emoji: '🧘', icon: 'icon-person-arms-spread-duotone' },
  { value: 'meal', label: 'Meal', emoji: '🍽️', icon: 'icon-fork-knife-duotone' },
  { value: 'rest-sleep', label: 'Rest / Sleep', emoji: '😴', icon: 'icon-bed-duotone' },
  { value: 'custom', label: 'Custom', emoji: '✏️', icon: 'icon-pencil-simple-duotone' }
];

/** A category that this version doesn't know keeps its value and reads like the first one. */
export const findHabitCategory = (value: string) =>
  habitCategories.find((category) => category.value === value) ?? habitCategories[0]!;

export const messageSuggestions = ['Drink a glass of water 💧', 'Time to hydrate!', 'Have you had water today?'];

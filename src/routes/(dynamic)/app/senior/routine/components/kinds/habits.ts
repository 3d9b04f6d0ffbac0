import { findHabit, habitCategories } from '#routines/habits.ts';

/** A category that this version doesn't know keeps its value and reads like the first one. */
export const findHabitCategory = (value: string) => findHabit(value) ?? habitCategories[0]!;

export const messageSuggestions = ['Drink a glass of water 💧', 'Time to hydrate!', 'Have you had water today?'];

import { frequencyText } from '#routines/schedule.ts';
import type { RoutineForm } from '../form/routineForm.ts';
import { findHabitCategory, messageSuggestions } from './habits.ts';

export const dailyHabitForm: RoutineForm = {
  heading: ['Small steps,', 'every day.'],
  introduction: 'Any wellness reminder — hydration, movement, or something personal. Any message, any time.',
  hint: {
    emoji: '💚',
    iconClass: 'icon-heart-duotone [--icon-tint:var(--art-b)]',
    title: 'No limits.',
    text: 'Write any reminder you like — Tovira sends it whenever you schedule it.'
  },
  noun: 'habit',
  messages: {
    saving: 'Saving habit...',
    saved: 'Daily habit saved!',
    failed: "Couldn't save habit. Please try again."
  },

  read: ({ habitCategory, habitCustomName, title }) => ({
    habitCategory: habitCategory || 'custom',
    customHabitName: habitCustomName || title
  }),

  toRecord({ habitCategory, customHabitName, details, isReadRemindersAloud }) {
    const isCustom = habitCategory === 'custom';
    return {
      title: isCustom ? customHabitName : findHabitCategory(habitCategory).label,
      details,
      isReadRemindersAloud,
      habitCategory,
      habitCustomName: isCustom ? customHabitName : ''
    };
  },

  preview(values) {
    const message = values.details || messageSuggestions[0];
    const frequency = frequencyText('habitPreview', values);
    return `${findHabitCategory(values.habitCategory).label} · "${message}" · ${values.time || '08:00'} · ${frequency}`;
  }
};

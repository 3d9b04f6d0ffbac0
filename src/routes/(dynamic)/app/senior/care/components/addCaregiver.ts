import { paths } from '#navigation/paths.ts';

/** The corner from which a senior adds a caregiver, with the list and without. */
export const addCaregiver = {
  art: 'empty-circle',
  promise: 'You can easily remove access at any time.',
  label: 'Add a caregiver',
  href: paths.selectPermission
} as const;

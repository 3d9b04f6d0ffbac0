import { derived } from 'svelte/store';
import { paths } from '#navigation/paths.ts';
import { currentPath } from '#navigation/routes.ts';
import { isCaregiverMode } from '#stores/records/declarations.ts';

interface Destination {
  label: string;
  href: string;
  icon: string;
  activeIcon: string;
}
export type NavigationEntry = Destination & { isActive: boolean };

const seniorDestinations: Destination[] = [
  { label: 'Today', href: paths.dashboard, icon: 'icon-sun-horizon-bold', activeIcon: 'icon-sun-horizon-fill' },
  { label: 'Vitals', href: paths.vitals, icon: 'icon-heartbeat-bold', activeIcon: 'icon-heartbeat-fill' },
  { label: 'Routine', href: paths.routines, icon: 'icon-calendar-dots-bold', activeIcon: 'icon-calendar-dots-fill' },
  { label: 'Care', href: paths.care, icon: 'icon-hand-heart-bold', activeIcon: 'icon-hand-heart-fill' }
];

const caregiverDestinations: Destination[] = [
  { label: 'Dashboard', href: paths.dashboard, icon: 'icon-house-simple-bold', activeIcon: 'icon-house-simple-fill' },
  { label: 'Activity', href: paths.activity, icon: 'icon-list-bold', activeIcon: 'icon-list-fill' },
  { label: 'Notes', href: paths.notes, icon: 'icon-notebook-bold', activeIcon: 'icon-notebook-fill' },
  { label: 'Reports', href: paths.reports, icon: 'icon-chart-line-up-bold', activeIcon: 'icon-chart-line-up-fill' }
];

/** Where the main navigation leads: below the page on a phone, beside it on a wide screen. */
export const navigationEntries = derived([isCaregiverMode, currentPath], ([isCaregiver, path]): NavigationEntry[] =>
  (isCaregiver ? caregiverDestinations : seniorDestinations).map((destination) => ({
    ...destination,
    isActive: destination.href === path
  }))
);

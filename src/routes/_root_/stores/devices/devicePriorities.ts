import type { DevicePriority } from '../records/types.ts';

export const devicePriorities: DevicePriority[] = ['master', 'primary', 'secondary', 'backup'];

/** What people call the place of a device among those that ring for a senior. */
export const devicePriorityLabels: Record<string, string> = {
  master: 'Master',
  primary: 'Primary',
  secondary: 'Secondary',
  backup: 'Backup'
};

export const devicePriorityIcons: Record<DevicePriority, string> = {
  master: 'tovira-icon-reminder-master',
  primary: 'tovira-icon-reminder-primary',
  secondary: 'tovira-icon-reminder-secondary',
  backup: 'tovira-icon-reminder-backup'
};

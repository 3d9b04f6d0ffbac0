/** What people call the place of a device among those that ring for a senior. */
export const devicePriorityLabels: Record<string, string> = {
  master: 'Master',
  primary: 'Primary',
  secondary: 'Secondary',
  backup: 'Backup'
};

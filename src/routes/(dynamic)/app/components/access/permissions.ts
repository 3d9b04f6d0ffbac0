import type { CustomPermissions } from '#stores/records/types.ts';

/** The switches of the custom level, in the order in which they are shown. */
export const permissionToggles: { flag: keyof CustomPermissions; title: string; description: string }[] = [
  {
    flag: 'fullProfileManagement',
    title: 'Full Profile Management',
    description:
      'Allow your caregiver to remotely set up and manage your entire profile and settings. Note: Your caregiver will have the same control over the app as you do.'
  },
  {
    flag: 'viewAlertHistory',
    title: 'View Alert History',
    description: 'Allow caregiver to see past medications and measurements.'
  },
  {
    flag: 'receiveMissedDoseAlerts',
    title: 'Receive Missed Dose Alerts',
    description: 'Notify caregiver if a dose is not marked as taken.'
  },
  {
    flag: 'doseConfirmationAlerts',
    title: 'Dose Confirmation Alerts',
    description: 'Notify caregiver as soon as you mark a dose as taken.'
  },
  {
    flag: 'skippedDoseAlerts',
    title: 'Skipped Dose Alerts',
    description: 'Notify caregiver immediately if you choose to skip a dose.'
  },
  {
    flag: 'manageSchedules',
    title: 'Manage Schedules',
    description: 'Allow caregiver to add or change your medication times.'
  },
  {
    flag: 'monitorHealthReadings',
    title: 'Monitor Health Readings',
    description: 'Caregiver can see your blood pressure and sugar levels.'
  },
  {
    flag: 'viewDeviceStatus',
    title: 'View Device Status',
    description: 'Caregiver can check if your TV or Mobile is online.'
  },
  {
    flag: 'editContactInfo',
    title: 'Edit Contact Info',
    description: 'Allow caregiver to update emergency contact numbers.'
  }
];

/** Exactly the nine flags, each on only if `source` says `true`. */
export function toPermissions(source: unknown): CustomPermissions {
  const given = Object(source) as Record<string, unknown>;
  return Object.fromEntries(permissionToggles.map(({ flag }) => [flag, given[flag] === true])) as CustomPermissions;
}

import { isSideloadBuild } from '#lib/multi/utils/build.ts';
import { isNative } from '#lib/multi/utils/native.ts';
import { paths } from '#navigation/paths.ts';

/** A row of the menu: it leads to a page, or opens something over the menu. */
export interface MenuRow {
  title: string;
  description: string;
  iconClass: string;
  href?: string;
  opens?: 'quietHours' | 'language' | 'units' | 'update';
}

interface MenuGroup {
  heading: string;
  isForSeniors?: boolean;
  isHidden?: boolean;
  rows: MenuRow[];
}

const groups: MenuGroup[] = [
  {
    heading: 'Connected Devices',
    isForSeniors: true,
    rows: [
      {
        title: 'Connected Devices',
        description: 'Pair your Android TV or other devices to receive medication alerts on your screen.',
        iconClass: 'tovira-icon-menu-connected-devices',
        href: paths.connectedDevices
      }
    ]
  },
  {
    heading: 'Reminders & Alarm',
    rows: [
      {
        title: 'Notification Settings',
        description: 'Enable or disable various app notifications.',
        iconClass: 'tovira-icon-menu-notification-settings',
        href: paths.notificationSettings
      },
      {
        title: 'Reminder Preferences',
        description: 'Choose the alert sound for medication reminders.',
        iconClass: 'tovira-icon-menu-reminder-preferences',
        href: paths.reminderPreferences
      },
      {
        title: 'Quiet Hours',
        description: 'Pause standard notifications while you rest or work.',
        iconClass: 'tovira-icon-menu-quiet-hours',
        opens: 'quietHours'
      }
    ]
  },
  {
    heading: 'General',
    rows: [
      {
        title: 'Language',
        description: 'Select your preferred app language.',
        iconClass: 'tovira-icon-menu-language',
        opens: 'language'
      },
      {
        title: 'Regional Units',
        description: 'Choose between Metric (EU) or Imperial (US) for your logs.',
        iconClass: 'tovira-icon-menu-regional-units',
        opens: 'units'
      },
      {
        title: 'Appearance',
        description: 'Select the preferred zoom for the app.',
        iconClass: 'tovira-icon-menu-appearance',
        href: paths.appearance
      }
    ]
  },
  {
    heading: 'Security',
    rows: [
      {
        title: 'Privacy & Security',
        description: 'Manage app passwords and security.',
        iconClass: 'tovira-icon-menu-privacy-security',
        href: paths.privacySecurity
      }
    ]
  },
  {
    heading: 'Updates',
    isHidden: !isNative || !isSideloadBuild,
    rows: [
      {
        title: 'Check for Updates',
        description: 'Check if a newer version is available.',
        iconClass: 'icon-arrows-counter-clockwise-bold',
        opens: 'update'
      }
    ]
  },
  {
    heading: 'About Us',
    rows: [
      {
        title: 'About Us',
        description: "Learn more about the app and it's version details.",
        iconClass: 'tovira-icon-menu-about-us',
        href: paths.aboutUs
      }
    ]
  }
];

export const menuGroups = (isCaregiver: boolean) =>
  groups.filter(({ isHidden, isForSeniors }) => !isHidden && !(isCaregiver && isForSeniors));

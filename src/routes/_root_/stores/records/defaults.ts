import type {
  Appearance,
  CustomPermissions,
  NotificationSettings,
  PrivacySecurity,
  QuietHours,
  ReminderPreferences
} from './types.ts';

export const defaultNotificationSettings: NotificationSettings = {
  sound: 'default',
  appNotificationEnabled: true,
  vibrationEnabled: true,
  showOnLockScreen: true,
  pushNotificationsEnabled: true
};

export const defaultReminderPreferences: ReminderPreferences = {
  alertDisplayDelay: { master: '0s', primary: '0s', secondary: '2m', backup: '5m' },
  audioStartDelay: { master: '0s', primary: '0s', secondary: '2m', backup: '5m' },
  generalSettings: {
    snoozeDuration: '20m',
    missedDoseNotifications: '30m',
    autoRedisplayInterval: '1m',
    timeoutWindow: '3m'
  }
};

/** What old profiles are completed with; a new one also gets `newProfileAppearance`. */
export const defaultAppearance: Appearance = { displayZoom: 'default' };
export const newProfileAppearance: Appearance = { ...defaultAppearance, wheelSelectionStyle: 'scroll-and-tap' };

export const defaultQuietHours: QuietHours = { from: '23:00', until: '07:00' };

export const defaultPrivacySecurity: PrivacySecurity = { appLockEnabled: false };

export const defaultCustomPermissions: CustomPermissions = {
  fullProfileManagement: false,
  viewAlertHistory: false,
  receiveMissedDoseAlerts: false,
  doseConfirmationAlerts: false,
  skippedDoseAlerts: false,
  manageSchedules: false,
  monitorHealthReadings: false,
  viewDeviceStatus: false,
  editContactInfo: false
};

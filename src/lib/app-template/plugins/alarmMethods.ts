/** Single alarms and the permissions they need: both of the app's own plugins offer these. */
export interface AlarmMethods {
  scheduleAlarm(options: object): Promise<void>;
  cancelAlarm(options: object): Promise<void>;
  dismissAlarmNotification(): Promise<void>;
  cancelAlarmsByPrefix(options: { prefix: string }): Promise<{ cancelled: number }>;
  cancelAllAlarms(): Promise<void>;
  hasExactAlarmPermission(): Promise<{ granted: boolean }>;
  openExactAlarmSettings(): Promise<void>;
  hasFullScreenIntentPermission(): Promise<{ granted: boolean }>;
  openFullScreenIntentSettings(): Promise<void>;
}

/*
 * Browser side of the alerts plugin, where no call rejects. Alarm and settings calls resolve after
 * a console warning, syncing and session calls resolve quietly, and queries report no permission,
 * no token and nothing cancelled.
 */
import { deafListener, silent, warning } from './browserSide.ts';
import type { ToviraAlertsPlugin } from './toviraAlertsPlugin.ts';

export const ToviraAlertsWeb: ToviraAlertsPlugin = {
  ...warning('scheduleAlarm', 'cancelAlarm', 'dismissAlarmNotification', 'dismissNoteOverlay'),
  ...warning('dismissOverlayForSnooze', 'cancelAllAlarms', 'openExactAlarmSettings', 'openFullScreenIntentSettings'),
  ...silent('persistScheduleMetadata', 'syncRoutine', 'removeRoutine', 'syncAllRoutines', 'syncSnoozeDuration'),
  ...silent('setAuthToken', 'setTvMode', 'setNativeIdentity', 'clearNativeSession', 'clearFirestoreQueue'),
  cancelAlarmsByPrefix: async () => ({ cancelled: 0 }),
  hasExactAlarmPermission: async () => ({ granted: false }),
  hasFullScreenIntentPermission: async () => ({ granted: false }),
  // An empty queue lets a caller go through the answers without a special case for browsers.
  getFirestoreQueue: async () => ({ queue: [] }),
  getFcmToken: async () => ({ token: null }),
  addListener: (event) => deafListener(event)
};

import type { AlarmMethods } from './alarmMethods.ts';
import type { PluginWithEvents } from './listenToPlugin.ts';

/** An active routine, as the native side schedules it. Times in milliseconds; 0 where there is none. */
export interface NativeRoutine {
  routineId: string;
  time: string;
  frequencyType: string;
  selectedDays: string[];
  specificDateMs: number;
  /** Joined with ",". */
  specificDatesMs: string;
  intervalValue: number;
  endDateMs: number;
  timezone: string;
  title: string;
  subtitle: string;
  isActive: boolean;
  muteAudio: boolean;
  /** What the alarm screen shows of the routine, as JSON. */
  routineJson: string;
}

/** Durations as the app writes them: "20m", "1h", "30s". */
export interface NativeSnoozePreferences {
  duration: string;
  /** `duration` in words. */
  label: string;
  autoRedisplayInterval: string;
  missedDoseNotifications: string;
  timeoutWindow: string;
}

/** Whose alarms ring on this device; a missing text is empty. */
export interface NativeIdentity {
  deviceId: string;
  seniorProfileId: string;
  seniorName: string;
  seniorPhotoUrl: string;
  isCaregiverMode: boolean;
}

/** An answer given on the alarm screen while the app was closed. */
export interface NativeQueuedResponse {
  scheduleId?: string;
  routineId: string;
  userAction: string;
  alarmId?: string;
}

export interface AppLaunchTriggerEvent {
  alarmId?: string;
  reason?: string;
  dismissed?: boolean;
  alertAction?: string;
}

/** The app's own plugin that rings, shows and snoozes alarms, even while the app is closed. */
export interface ToviraAlertsPlugin
  extends AlarmMethods, PluginWithEvents<{ appLaunchTrigger: AppLaunchTriggerEvent }> {
  dismissNoteOverlay(): Promise<void>;
  dismissOverlayForSnooze(): Promise<void>;
  persistScheduleMetadata(options: object): Promise<void>;
  syncRoutine(options: { routine: NativeRoutine }): Promise<void>;
  removeRoutine(options: { routineId: string }): Promise<void>;
  /** Replaces all routines that the native side schedules. */
  syncAllRoutines(options: { routines: NativeRoutine[] }): Promise<void>;
  syncSnoozeDuration(options: NativeSnoozePreferences): Promise<void>;
  setAuthToken(options: { token: string }): Promise<void>;
  /** On a TV, alarms are answered through these two addresses. */
  setTvMode(options: { isTv: boolean; respondUrl: string; activateUrl: string }): Promise<void>;
  setNativeIdentity(options: NativeIdentity): Promise<void>;
  clearNativeSession(): Promise<void>;
  getFirestoreQueue(): Promise<{ queue?: NativeQueuedResponse[] }>;
  clearFirestoreQueue(): Promise<void>;
  getFcmToken(): Promise<{ token: string | null }>;
}

import { Essentials } from '#lib/app-template/plugins/essentials.ts';
import { ToviraAlerts } from '#lib/app-template/plugins/toviraAlerts.ts';

/* What the system must allow before an alarm can ring on the minute and show over whatever is on screen. */

const source = '[_root_/components/alerts/native/alarmPermissions]';

const settings = [
  { has: 'hasExactAlarmPermission', open: 'openExactAlarmSettings' },
  { has: 'hasFullScreenIntentPermission', open: 'openFullScreenIntentSettings' }
] as const;

/** It outlasts a change of the senior: only a check clears it. */
let pendingAlarmPermissions = false;

/** The header's button asks for this one. A device that doesn't tell counts as willing. */
async function mayShowOverOtherApps(): Promise<boolean> {
  const answer = await Essentials.getDeviceInfo({ includeRealtime: ['settings'] }).catch(() => undefined);
  return answer?.deviceInfo.isDisplayOverOtherAppsEnabled !== false;
}

/** Opens the system's screen for each permission that is missing. Never fails. */
export async function checkAlarmPermissions(): Promise<void> {
  try {
    const { postNotifications } = await Essentials.getPermissionStates();
    if (postNotifications !== 'granted') console.log(source, 'The dashboard will ask for notifications.');
    let isComplete = true;
    for (const { has, open } of settings) {
      if ((await ToviraAlerts[has]()).granted) continue;
      isComplete = false;
      pendingAlarmPermissions = true;
      await ToviraAlerts[open]();
    }
    pendingAlarmPermissions = !(await mayShowOverOtherApps()) || !isComplete;
  } catch (error) {
    console.warn(source, 'The permissions could not be checked:', error);
  }
}

/** Whether the last missing permission has been granted since the last look. Never fails. */
export async function haveAlarmPermissionsArrived(): Promise<boolean> {
  if (!pendingAlarmPermissions) return false;
  try {
    for (const { has } of settings) if (!(await ToviraAlerts[has]()).granted) return false;
    pendingAlarmPermissions = !(await mayShowOverOtherApps());
    return !pendingAlarmPermissions;
  } catch (error) {
    console.warn(source, 'The permissions could not be checked again:', error);
    return false;
  }
}

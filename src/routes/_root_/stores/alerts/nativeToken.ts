import { get } from 'svelte/store';
import { ToviraAlerts } from '#lib/app-template/plugins/toviraAlerts.ts';
import { isTvDevice } from '#lib/app-template/stores/model.ts';
import { isNative } from '#lib/multi/utils/native.ts';
import { forgetAtSignOut, rememberSession } from '../records/session.ts';
import { callCloudFunction } from '../services/backend.ts';
import { getIdentity } from '../services/identityService.ts';
import { onNextReconnect } from '../services/network.ts';

let stopWaiting = () => {};
forgetAtSignOut(() => stopWaiting());

/** Lets the native alarm plugin write answers in the person's name while the app is closed. Never fails. */
export async function relayAuthTokenToNative(): Promise<void> {
  if (!isNative || get(isTvDevice)) return;
  const isSameSession = rememberSession();
  try {
    if (!(await getIdentity())) return;
    const answer = await callCloudFunction<{ token?: string }>('generateCustomToken', {});
    if (answer?.token && isSameSession()) await ToviraAlerts.setAuthToken({ token: answer.token });
  } catch (error) {
    // Meanwhile the plugin keeps its answers for the app to write.
    console.warn('[_root_/stores/alerts/nativeToken] No sign-in for the alarms:', error);
    stopWaiting();
    if (isSameSession()) stopWaiting = onNextReconnect(() => void relayAuthTokenToNative());
  }
}

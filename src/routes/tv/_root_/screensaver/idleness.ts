/*
 * Shows the screensaver after a time without input, hides it at the next input, and keeps the
 * native side informed of which screensaver applies. Input writes a timestamp to a store and a
 * check each second compares it with the clock, so other code that sets that store puts the
 * screensaver off too. The two sync functions run independently, and each returns what stops it.
 */
import { derived, get } from 'svelte/store';
import { Essentials } from '#lib/app-template/plugins/essentials.ts';
import { Preferences } from '#lib/app-template/plugins/published.ts';
import { eventBus } from '#lib/multi/stores/eventBus.ts';
import { errorReporter } from '#lib/multi/utils/clientError.ts';
import { timeUnits } from '#lib/multi/utils/constants.ts';
import { isNative } from '#lib/multi/utils/native.ts';
import {
  isScreenProtectionEnabled,
  isScreenSaverVisible,
  lastUserInteractionTimestamp,
  screenProtectionTimer,
  steadyNow,
  systemScreensaver
} from '../stores/screensaver.ts';

const clientError = errorReporter('src/routes/tv/_root_/screensaver/idleness');
const inputEvents = ['mousemove', 'mousedown', 'keypress', 'touchstart', 'scroll', 'click', 'keydown'];

function checkIdleness(): void {
  if (!get(isScreenProtectionEnabled) || document.hidden || get(isScreenSaverVisible)) return;
  // With a timer of 5, the first check more than five minutes after the last input gets past this
  // line.
  if (steadyNow() <= get(lastUserInteractionTimestamp) + get(screenProtectionTimer) * timeUnits.MINUTE) return;
  isScreenSaverVisible.set(true);
  eventBus.emit('controlDialogSelectInputSource', { isOpen: false });
}

function wake(): void {
  lastUserInteractionTimestamp.set(steadyNow());
  isScreenSaverVisible.set(false);
}

/** Brings the screensaver after the idle time, and takes it away at any input, which then does nothing else. */
export function syncIdleness(): () => void {
  let pointer = '';
  let isWakingKeyHeld = false;

  function handleInput(event: Event): void {
    if (event instanceof MouseEvent && event.type === 'mousemove') {
      // Browsers also report a move when a layer appears under a resting mouse.
      const position = `${event.screenX} ${event.screenY}`;
      if (position === pointer) return;
      pointer = position;
    }
    // Must be read before wake() hides the screensaver, or the waking input would also act on the
    // page.
    let isUsedUp = get(isScreenSaverVisible);
    if (event instanceof KeyboardEvent && event.type === 'keydown') {
      // A held key keeps firing: its repeats are swallowed like the press that woke the screen,
      // and the next fresh press, with repeat false, gets through.
      isUsedUp = isWakingKeyHeld = isUsedUp || (isWakingKeyHeld && event.repeat);
    }
    wake();
    if (!isUsedUp) return;
    event.preventDefault();
    event.stopImmediatePropagation();
  }

  const listeners = new AbortController();
  const { signal } = listeners;
  // Capturing on the window comes before the handlers of the page's elements, and passive: false
  // lets preventDefault work for touches.
  for (const type of inputEvents) window.addEventListener(type, handleInput, { signal, capture: true, passive: false });
  // Coming back counts as input; otherwise the time spent hidden would bring the screensaver up at
  // the next check.
  document.addEventListener('visibilitychange', () => document.hidden || wake(), { signal });
  const timer = setInterval(checkIdleness, timeUnits.SECOND);
  return () => {
    listeners.abort();
    clearInterval(timer);
  };
}

/** Tells the native side what becomes of the system's own screensaver. */
export function syncSystemScreensaver(): () => void {
  const report = (error: unknown) => clientError(error, 'syncSystemScreensaver', 'SYNC_SYSTEM_SCREENSAVER');
  const isReplaced = derived(
    [systemScreensaver, isScreenProtectionEnabled],
    ([mode, isEnabled]) => mode === 'replace' && isEnabled
  );
  // Runs at once with the present mode, so the native side is told at the start and not just after
  // a change.
  const stopMode = systemScreensaver.subscribe((mode) => {
    if (mode === 'existing') isScreenProtectionEnabled.set(false);
    if (!isNative) return;
    (mode === 'freeze' ? Essentials.freezeSystemScreensaver() : Essentials.unfreezeSystemScreensaver()).catch(report);
  });
  // The saved value is narrower than the store of the same name: it is "true" only while the mode
  // is 'replace' as well.
  const stopPreference = isReplaced.subscribe((value) => {
    if (isNative) Preferences.set({ key: 'isScreenProtectionEnabled', value: String(value) }).catch(report);
  });
  return () => {
    stopMode();
    stopPreference();
  };
}

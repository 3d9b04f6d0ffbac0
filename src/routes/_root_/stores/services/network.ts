import { readable } from 'svelte/store';
import { timeUnits } from '#lib/multi/utils/constants.ts';
import { lateFailures } from '#lib/multi/utils/leaving.ts';
import { isPageVisible } from '#lib/multi/utils/visibility.ts';
import { isNoAnswer } from './inTime.ts';

const isOnlineNow = () => typeof navigator === 'undefined' || navigator.onLine;

/**
 * Follows the browser's own idea of the connection.
 * @public Offered to callers; the banner, which lies below the stores, follows `isOnLine` of the core library.
 */
export const isOnline = readable(isOnlineNow(), (set) => {
  if (typeof window === 'undefined') return;
  const handleOnline = () => {
    set(true);
    console.log('[_root_/stores/network] Network: online');
  };
  const handleOffline = () => {
    set(false);
    console.warn('[_root_/stores/network] Network: offline');
  };
  set(isOnlineNow());
  window.addEventListener('online', handleOnline);
  window.addEventListener('offline', handleOffline);
  return () => {
    window.removeEventListener('online', handleOnline);
    window.removeEventListener('offline', handleOffline);
  };
});

/** Whether a write may be tried now; if not, the user is told. `action` is a short phrase such as "save routine". */
export function requireOnline(action?: string): boolean {
  if (isOnlineNow()) return true;
  const message = action
    ? `Cannot ${action} while offline`
    : 'You are offline. This action requires an internet connection.';
  void import('svelte-sonner').then(({ toast }) => toast.warning(message, { duration: 4000 }));
  return false;
}

/*
 * A page that comes back from the browser's cache has lost its requests and connections, as if the network had been
 * away. So it is told that the network is back; the database's client hears it, too, and asks its listeners anew.
 */
if (typeof window !== 'undefined') {
  window.addEventListener('pageshow', ({ persisted }) => {
    if (persisted) setTimeout(() => navigator.onLine && window.dispatchEvent(new Event('online')), lateFailures);
  });
}

/**
 * Calls back whenever something that failed without a network is worth another try: the connection returned, or the
 * page became visible while online. Returns the stop function.
 */
export function onReconnect(callback: () => void): () => void {
  const handleVisible = () => {
    if (isPageVisible() && navigator.onLine) callback();
  };
  window.addEventListener('online', callback);
  document.addEventListener('visibilitychange', handleVisible);
  return () => {
    window.removeEventListener('online', callback);
    document.removeEventListener('visibilitychange', handleVisible);
  };
}

/** The same for a single try. */
export function onNextReconnect(callback: () => void): () => void {
  const stop = onReconnect(() => {
    stop();
    callback();
  });
  return stop;
}

const pauseAfterFailure = 30 * timeUnits.SECOND;

/** The same after a failure. Nothing announces the end of a silent line, so there time is a reason, too. */
export function onNextChance(error: unknown, callback: () => void): () => void {
  const retry = () => {
    stop();
    callback();
  };
  const stopListening = onNextReconnect(retry);
  const timer = navigator.onLine && isNoAnswer(error) ? setTimeout(retry, pauseAfterFailure) : undefined;
  const stop = () => {
    stopListening();
    clearTimeout(timer);
  };
  return stop;
}

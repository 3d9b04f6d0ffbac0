import { writable } from 'svelte/store';
import { claimFocus, focusElement } from '#lib/multi/utils/focus.ts';
import { checkNavigation, normalizePath, type SavedNavigationState } from './roundTrip.ts';

type LogEntry = { at: number; message: string };

export const isRestoringFocus = writable(false);

/** How long a page may take to draw what had the focus. */
const restoreTime = 1000;
/** A little longer than `focusElement` takes. */
const attemptPause = 110;
const longestLog = 15;

const findContainers = () => [...document.querySelectorAll<HTMLElement>('[data-scroll-container]')];
const offsetsOf = ({ scrollTop: top, scrollLeft: left }: Element) => ({ top, left });
/** Only when the log is read: the first local time that a page spells out costs a phone a tenth of a second. */
const toLine = ({ at, message }: LogEntry) => `[${new Date(at).toLocaleTimeString()}] ${message}`;
const pathOf = (href: string) => normalizePath(new URL(href, location.href).pathname);

/** Gives the focus and the scroll offsets back to whoever returns from a page that a `data-nav-trigger` opened. */
export function createFocusMemory() {
  let currentPath = $state('');
  let saved = $state.raw<SavedNavigationState>();
  let entries = $state.raw<LogEntry[]>([]);
  let scrollTimer: ReturnType<typeof setTimeout> | undefined;
  let stopRestoring: (() => void) | undefined;

  function log(message: string): void {
    entries = [{ at: Date.now(), message }, ...entries].slice(0, longestLog);
  }

  function findDestination(href: string | null): string | null {
    if (href === null) return null;
    try {
      log(`INTENDED DESTINATION FOUND: ${pathOf(href)}`);
      return pathOf(href);
    } catch {
      log(`FAILED TO PARSE HREF: ${href}`);
      return null;
    }
  }

  function saveNavigationState({ target }: Event): void {
    const trigger = target instanceof Element && target.closest<HTMLElement>('[data-nav-trigger]');
    if (!trigger) return;
    const { focusId } = trigger.dataset;
    if (!focusId) return log('NAV-TRIGGER CLICKED BUT NO data-focus-id FOUND');
    stopRestoring?.();
    log(`NAV-TRIGGER CLICKED: ${focusId}`);

    const containers = findContainers();
    log(`FOUND ${containers.length} SCROLL CONTAINERS`);
    const scrollPositions: SavedNavigationState['state']['scrollPositions'] = {};
    for (const container of containers.filter(({ scrollTop, scrollLeft }) => scrollTop > 0 || scrollLeft > 0)) {
      scrollPositions[container.dataset.scrollContainer!] = offsetsOf(container);
      log(`SCROLL [${container.dataset.scrollContainer}]: ${container.scrollTop}px`);
    }

    const destinationPath = findDestination(trigger.getAttribute('href'));
    saved = { originPath: normalizePath(currentPath), destinationPath, state: { focusId, scrollPositions } };
    log(`FOCUS STATE INIT FOR: ${saved.originPath}`);
    log(`FOCUS ID: ${focusId}`);
  }

  /** The list may still glide after the press. */
  function handleScroll({ target }: Event): void {
    clearTimeout(scrollTimer);
    if (!saved || !(target instanceof HTMLElement)) return;
    scrollTimer = setTimeout(() => {
      const name = target.dataset.scrollContainer;
      if (!name || !target.isConnected || saved?.originPath !== normalizePath(currentPath)) return;
      saved.state.scrollPositions[name] = offsetsOf(target);
    }, 150);
  }

  function restoreNavigationState({ focusId, scrollPositions }: SavedNavigationState['state']): void {
    log(`RESTORING STATE FOR: ${currentPath}`);
    log(`FOCUS ID TO RESTORE: ${focusId}`);
    log('RESTORATION MODE ENABLED');
    isRestoringFocus.set(true);
    const release = claimFocus(focusId);
    const offsets = Object.entries(structuredClone(scrollPositions));
    const start = Date.now();
    let timer = setTimeout(attempt);

    function end(hasFocus: boolean): void {
      clearTimeout(timer);
      stopRestoring = undefined;
      release(hasFocus);
      isRestoringFocus.set(false);
      log('RESTORATION MODE DISABLED');
    }

    function attempt(): void {
      const found = offsets.filter(([name, position]) => {
        const container = findContainers().find(({ dataset }) => dataset.scrollContainer === name);
        container?.scrollTo({ ...position, behavior: 'instant' });
        return container;
      });
      const hasFocus = (document.activeElement as HTMLElement | null)?.dataset.focusId === focusId;
      const isDone = hasFocus && found.length === offsets.length;
      if (!isDone && Date.now() - start < restoreTime) {
        if (!hasFocus) focusElement({ focusId, waitTimeout: 0, maxRetries: 0 });
        timer = setTimeout(attempt, attemptPause);
        return;
      }
      saved = undefined;
      log(hasFocus ? `FOCUS SUCCESSFUL: ${focusId}` : 'FOCUS RESTORATION FAILED');
      end(hasFocus);
      if (hasFocus) log('STATE CLEARED AFTER SUCCESSFUL RESTORE');
    }

    stopRestoring = () => end(false);
  }

  /** Only a page that has really opened counts: a navigation may be held back, repeated or refused on its way. */
  function handleArrival(path: string): void {
    const from = currentPath;
    currentPath = path;
    if (!saved) return;
    stopRestoring?.();
    if (from !== path) log(`PATH CHANGE DETECTED: ${from} -> ${path}`);
    saved = checkNavigation(saved, normalizePath(from), normalizePath(path), log);
    if (saved?.originPath !== normalizePath(path)) return;
    log('FOUND SAVED STATE FOR THIS PATH');
    restoreNavigationState(saved.state);
  }

  function start(): () => void {
    currentPath = location.pathname;
    log(`PERSISTENCE INITIALIZED: ${currentPath}`);
    log('STORAGE MODE: ORIGIN <-> DESTINATION STRICT');
    const listeners = new AbortController();
    const options = { capture: true, passive: true, signal: listeners.signal };
    document.addEventListener('click', saveNavigationState, options);
    document.addEventListener('scroll', handleScroll, options);
    return () => {
      log('COMPONENT UNMOUNTING');
      listeners.abort();
      clearTimeout(scrollTimer);
      stopRestoring?.();
    };
  }

  return {
    start,
    handleArrival,
    log,
    clearLog: () => (entries = []),
    /** For the debug panel. */
    describe: () => ({ currentPath, saved, lines: entries.map(toLine) })
  };
}

export type FocusMemory = ReturnType<typeof createFocusMemory>;

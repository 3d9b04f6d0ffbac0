import { get, writable } from 'svelte/store';
import { errorReporter } from '../utils/clientError.ts';
import { hasWindow } from '../utils/hasWindow.ts';

export type Theme = 'light' | 'dark';

const clientError = errorReporter('src/lib/multi/stores/theme');

/** Begins as the page's boot script painted it. Setting it switches the theme. */
export const isDark = writable(!hasWindow || !document.documentElement.classList.contains('light'));
/** From now on every change of `isDark` is applied and stored. */
export const isThemeInitialized = writable(false);
/** The user is switching: all colours fade into the new theme. */
export const isThemeSwitching = writable(false);

/** Plain text and not JSON, because the boot script reads it before anything else is there. */
const storageKey = 'config.theme';

export function getPreferredTheme(): Theme {
  try {
    return hasWindow && localStorage.getItem(storageKey) === 'dark' ? 'dark' : 'light';
  } catch (error) {
    clientError(error, 'getPreferredTheme', 'GET_PREFERRED_THEME');
    return 'light'; // Blocked storage is no reason to stop the page.
  }
}

export function injectTheme(theme: Theme): void {
  try {
    for (const element of [document.documentElement, document.body]) {
      element.classList.remove('light', 'dark');
      element.classList.add(theme);
      element.dataset.theme = theme;
    }
    const color = theme === 'dark' ? '#000000' : '#ffffff';
    document.querySelector('meta[name="theme-color"]')?.setAttribute('content', color);
  } catch (error) {
    throw clientError(error, 'injectTheme', 'INJECT_THEME', { params: { theme } });
  }
}

/** Applies a theme and remembers it. */
export function setPreferredTheme(theme: Theme): void {
  if (!hasWindow) return;
  isDark.set(theme === 'dark');
  injectTheme(theme);
  try {
    localStorage.setItem(storageKey, theme);
  } catch (error) {
    // Full or blocked storage: the theme holds for this page.
    clientError(error, 'setPreferredTheme', 'SET_PREFERRED_THEME', { params: { theme } });
  }
}

export function initializeTheme(): void {
  setPreferredTheme(getPreferredTheme());
  isThemeInitialized.set(true);
}

export function toggleTheme(): void {
  isThemeSwitching.set(true);
  setPreferredTheme(get(isDark) ? 'light' : 'dark');
}

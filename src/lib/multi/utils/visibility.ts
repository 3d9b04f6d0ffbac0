export const isPageVisible = () => typeof document === 'undefined' || document.visibilityState === 'visible';

export function waitUntilVisible(): Promise<void> {
  if (isPageVisible()) return Promise.resolve();
  return new Promise((resolve) => {
    const listen = () => {
      if (!isPageVisible()) return;
      document.removeEventListener('visibilitychange', listen);
      resolve();
    };
    document.addEventListener('visibilitychange', listen);
  });
}

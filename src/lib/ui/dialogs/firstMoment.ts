/** Longer than the pause of a double tap. */
const firstMoment = 350;

/**
 * Tells when a layer may be pressed: a moment after it stands still before somebody's eyes, and again after each time
 * that the page was out of sight. Until then a press was meant for what lay there before. Returns the stop function.
 */
export function watchFirstMoment(layer: Element, setReady: (isReady: boolean) => void): () => void {
  let timer: ReturnType<typeof setTimeout> | undefined;
  let latest = 0;

  async function begin(): Promise<void> {
    const number = ++latest;
    clearTimeout(timer);
    setReady(false);
    await Promise.allSettled(layer.getAnimations().map(({ finished }) => finished));
    if (number === latest) timer = setTimeout(setReady, firstMoment, true);
  }

  function handleVisibility(): void {
    void begin();
  }
  document.addEventListener('visibilitychange', handleVisibility);
  void begin();
  return () => {
    latest++;
    clearTimeout(timer);
    document.removeEventListener('visibilitychange', handleVisibility);
    setReady(false);
  };
}

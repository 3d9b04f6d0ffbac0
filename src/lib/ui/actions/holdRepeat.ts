import type { Attachment } from 'svelte/attachments';

interface HoldRepeatOptions {
  onTick: () => void;
  /** How long a press must last before it repeats, in milliseconds. */
  holdDelay?: number;
  repeatInterval?: number;
}

/** Repeats an action while a button is held. The first step belongs to whoever handles the press itself. */
export function holdRepeat(options: HoldRepeatOptions): Attachment<HTMLButtonElement> {
  const { onTick, holdDelay = 750, repeatInterval = 200 } = options;

  return (button) => {
    let timer: ReturnType<typeof setTimeout> | undefined;
    const stop = () => clearTimeout(timer);

    function tick(): void {
      // At its limit the button is disabled, and some browsers then never report the release.
      if (button.disabled) return;
      onTick();
      timer = setTimeout(tick, repeatInterval);
    }

    function handlePress(event: PointerEvent): void {
      if ((event.pointerType === 'mouse' && event.button !== 0) || button.disabled) return;
      stop();
      timer = setTimeout(tick, holdDelay);
    }

    const listeners = new AbortController();
    button.addEventListener('pointerdown', handlePress, { signal: listeners.signal });
    for (const type of ['pointerup', 'pointerleave', 'pointercancel']) {
      button.addEventListener(type, stop, { signal: listeners.signal });
    }
    return () => {
      stop();
      listeners.abort();
    };
  };
}

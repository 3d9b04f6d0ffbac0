import { on } from 'svelte/events';

/** A hand that trembles presses again before this time is over, in milliseconds, and within so many pixels. */
const pause = 500;
const reach = 48;

/**
 * For a button that opens something in its place, or the list of cards that do: the second press of a double tap must
 * not close it again, nor hit what has come up under the finger. Whoever has closed it meanwhile may open it at once.
 */
export function ignoreSecondPress(area: HTMLElement, isOpen = () => true): () => void {
  let latest: MouseEvent | undefined;

  return on(
    area,
    'click',
    (press) => {
      if (!press.detail) return; // Keys press without a pointer, and on purpose.
      const isSecond =
        !!latest &&
        isOpen() &&
        press.timeStamp - latest.timeStamp < pause &&
        Math.hypot(press.clientX - latest.clientX, press.clientY - latest.clientY) < reach;
      latest = press;
      if (!isSecond) return;
      press.preventDefault();
      press.stopPropagation();
    },
    { capture: true }
  );
}

/** What a tile shows while it is pressed: one press so far, several, or a hold that waits to be let go. */
export type PressPhase = 'idle' | 'pressed' | 'repeated' | 'held';

const pause = 700;

/** One key does two things: a press chooses; two quick ones, or holding it, open the menu. So does a finger. */
export function createTilePress(on: { select(): void; menu(): void; phase(phase: PressPhase): void }) {
  let times: number[] = [];
  let isHeld = false;
  let settleTimer: ReturnType<typeof setTimeout> | undefined;
  let holdTimer: typeof settleTimer;
  let touch: { x: number; y: number } | undefined;
  let lastTouch = -Infinity;

  function reset(): void {
    clearTimeout(settleTimer);
    clearTimeout(holdTimer);
    [times, isHeld, touch] = [[], false, undefined];
    on.phase('idle');
  }

  function settle(): void {
    const gap = times.length === 2 ? times[1]! - times[0]! : 0;
    const answer = isHeld || (gap >= 50 && gap <= 600) ? on.menu : times.length <= 5 ? on.select : undefined;
    reset();
    answer?.();
  }

  function noteHold(): void {
    isHeld = times.length >= 3;
    if (isHeld) on.phase('held');
  }

  return {
    reset,
    press(): void {
      // A touch ends with a click of its own.
      if (touch || Date.now() - lastTouch < 500) return;
      if (times.push(Date.now()) === 1) holdTimer = setTimeout(noteHold, pause);
      if (!isHeld) on.phase(times.length > 1 ? 'repeated' : 'pressed');
      clearTimeout(settleTimer);
      settleTimer = setTimeout(settle, pause);
    },
    touchStart({ touches: [finger] }: TouchEvent): void {
      reset();
      touch = { x: finger!.clientX, y: finger!.clientY };
      holdTimer = setTimeout(() => {
        reset();
        on.menu();
      }, pause);
    },
    touchMove({ touches: [finger] }: TouchEvent): void {
      if (touch && Math.max(Math.abs(finger!.clientX - touch.x), Math.abs(finger!.clientY - touch.y)) > 10) reset();
    },
    touchEnd(): void {
      lastTouch = Date.now();
      if (touch) on.select();
      reset();
    }
  };
}

import { derived, type Readable } from 'svelte/store';

const pause = 60_000;

/** Seconds until the next PIN may be requested. A time that lies ahead comes from a clock that was wrong. */
export function secondsLeft(requestedAt: number, now: number): number {
  const elapsed = now - requestedAt;
  return elapsed >= 0 && elapsed < pause ? Math.ceil((pause - elapsed) / 1000) : 0;
}

/** The same, counting down. `requestedAt` outlives the page, so that a reload shortens nothing. */
export function countDown(requestedAt: Readable<number>): Readable<number> {
  return derived(
    requestedAt,
    (time, set) => {
      const tick = () => set(secondsLeft(time, Date.now()));
      tick();
      const ticking = setInterval(tick, 1000);
      return () => clearInterval(ticking);
    },
    0
  );
}

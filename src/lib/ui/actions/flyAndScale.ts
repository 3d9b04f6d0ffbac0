import type { TransitionConfig } from 'svelte/transition';

export interface FlyAndScaleParams {
  /** Where the element comes from, in pixels beside its place. */
  y?: number;
  x?: number;
  /** Its size at the beginning; 1 is full size. */
  start?: number;
  duration?: number;
}

/** How popovers enter and leave. */
export function flyAndScale(element: Element, params?: FlyAndScaleParams): TransitionConfig {
  const { y, x, start, duration } = params
    ? { y: 5, x: 0, start: 0.95, duration: 400, ...params }
    : { y: -8, x: 0, start: 0.8, duration: 150 };
  const { transform } = getComputedStyle(element);
  const own = transform === 'none' ? '' : transform;
  return {
    duration: matchMedia('(prefers-reduced-motion: reduce)').matches ? 0 : duration,
    css: (t, u) =>
      `transform: ${own} translate3d(${x * u}px, ${y * u}px, 0) scale(${start + (1 - start) * t}); opacity: ${t}; animation-timing-function: ease`
  };
}

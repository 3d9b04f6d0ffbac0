import type { Attachment } from 'svelte/attachments';

interface RippleOptions {
  disabled?: boolean;
  background?: string;
  opacity?: number;
  zIndex?: number;
  /** How long the disc grows, in milliseconds. */
  duration?: number;
  /** How long it fades after the release. */
  outDuration?: number;
  timing?: string;
  /** Size of the disc as CSS lengths; without them it covers the element from any point. */
  width?: string;
  height?: string;
  /** Presses on what lies inside the element count too. */
  triggerOnChild?: boolean;
  /** What inside the element never ripples: a selector or elements. */
  triggerExcept?: string | Element | Iterable<Element>;
}

function isExcepted(element: HTMLElement, target: Element, except: RippleOptions['triggerExcept']): boolean {
  if (!except) return false;
  if (typeof except === 'string') {
    const excepted = target.closest(except);
    return !!excepted && excepted !== element && element.contains(excepted);
  }
  return (except instanceof Element ? [except] : [...except]).some((one) => one.contains(target));
}

function attachRipple(element: HTMLElement, options: RippleOptions) {
  const layers = new Set<HTMLElement>();

  function handlePress(event: PointerEvent): void {
    const { background = 'rgb(150,150,150)', opacity = 0.5, zIndex = 10, duration = 500, outDuration = 600 } = options;
    const target = event.target as Element;
    const isMouseMenu = event.pointerType === 'mouse' && event.button !== 0;
    if (!event.isPrimary || isMouseMenu || isExcepted(element, target, options.triggerExcept)) return;
    if (options.triggerOnChild === false && target !== element) return;
    if (matchMedia('(prefers-reduced-motion: reduce)').matches) return;

    const { left, top, width } = element.getBoundingClientRect();
    const { position, clipPath } = getComputedStyle(element);
    if (position === 'static') element.style.position = 'relative';

    const layer = document.createElement('span');
    layer.setAttribute('aria-hidden', 'true');
    layer.style.cssText = `position:absolute;inset:0;overflow:hidden;border-radius:inherit;pointer-events:none;z-index:${zIndex}`;
    layer.style.clipPath = clipPath;

    const disc = document.createElement('span');
    const size = `${width * Math.PI}px`;
    disc.style.cssText = `position:absolute;border-radius:50%;translate:-50% -50%;left:${event.clientX - left}px;top:${event.clientY - top}px;opacity:${opacity}`;
    Object.assign(disc.style, { background, width: options.width || size, height: options.height || size });
    layer.append(disc);
    element.append(layer);
    layers.add(layer);
    disc.animate({ scale: [0, 1] }, { duration, easing: options.timing ?? 'ease', fill: 'forwards' });

    const release = new AbortController();
    function handleRelease(): void {
      release.abort();
      layer.animate({ opacity: [1, 0] }, { duration: outDuration, fill: 'forwards' });
      setTimeout(() => {
        layer.remove();
        layers.delete(layer);
      }, outDuration);
    }
    for (const type of ['pointerup', 'pointercancel', 'pointerleave']) {
      element.addEventListener(type, handleRelease, { signal: release.signal });
    }
  }

  element.addEventListener('pointerdown', handlePress, { passive: true });
  return () => {
    element.removeEventListener('pointerdown', handlePress);
    for (const layer of layers) layer.remove();
  };
}

/** The touch feedback of everything that can be pressed: a disc that grows from under the finger. */
export function ripple(options: RippleOptions = {}): Attachment<HTMLElement> {
  return (element) => (options.disabled ? undefined : attachRipple(element, options));
}

import { isVisibleBox, windowCentre } from './reach.ts';

const margin = 6;
const defaultColor = '#ffcc00';

const boxStyle = (left: number, top: number, width: number, height: number, radius: string) =>
  `left:${left}px;top:${top}px;width:${width}px;height:${height}px;border-radius:${radius}`;

/** A corner of the ring runs parallel to the element's; square ones stay square. */
export function growRadius(radius: string): string {
  const length = parseFloat(radius);
  return length && !radius.includes('%') ? `${length + margin}px` : radius.split(' ')[0] || '0px';
}

/** The ring's place around an element, as a style; nothing for one that is too small to be framed. */
export function frameOf(element: HTMLElement): string | undefined {
  const box = element.getBoundingClientRect();
  if (!isVisibleBox(box)) return;
  const style = getComputedStyle(element);
  const radii = [
    style.borderTopLeftRadius,
    style.borderTopRightRadius,
    style.borderBottomRightRadius,
    style.borderBottomLeftRadius
  ];
  const [width, height] = [box.width + 2 * margin, box.height + 2 * margin];
  // The corner of an arch has two radii.
  const upright = radii.map((radius) => radius.split(' ').at(-1)!);
  const corners = [radii, upright].map((axis) => axis.map(growRadius).join(' ')).join(' / ');
  return boxStyle(box.left - margin, box.top - margin, width, height, corners);
}

/** Shows that the remote control is heard when nothing can have the focus. */
export function placeholderFrame(): string {
  const { x, y } = windowCentre();
  return boxStyle(x - 20, y - 20, 40, 40, '50%');
}

/** The ring's colour and its glows, as a style. Only "#rrggbb" counts. */
export function colorsOf(wished = ''): string {
  const color = /^#[\da-f]{6}$/i.test(wished) ? wished : defaultColor;
  const channels = [1, 3, 5].map((start) => parseInt(color.slice(start, start + 2), 16)).join();
  const glows = Object.entries({ low: 0.3, high: 0.6, press: 0.8 }).map(
    ([name, opacity]) => `--tv-focus-glow-${name}:rgba(${channels},${opacity})`
  );
  return [`--tv-focus-color:${color}`, ...glows].join(';');
}

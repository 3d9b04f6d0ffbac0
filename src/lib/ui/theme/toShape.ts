/** From the 256 units of a drawing to the hundred of its box. */
const share = (units: number) => `${Math.round(units * 390.625) / 1000}%`;
const point = (values: number[], first: number) => `${share(values[first]!)} ${share(values[first + 1]!)}`;

/** Each command of an SVG path: how many numbers it takes, and how CSS says it. `way` is "to", or "by" if relative. */
const commands: Record<string, [count: number, say: (way: string, values: number[]) => string]> = {
  M: [2, (way, values) => `move ${way} ${point(values, 0)}`],
  L: [2, (way, values) => `line ${way} ${point(values, 0)}`],
  H: [1, (way, values) => `hline ${way} ${share(values[0]!)}`],
  V: [1, (way, values) => `vline ${way} ${share(values[0]!)}`],
  C: [6, (way, values) => `curve ${way} ${point(values, 4)} with ${point(values, 0)}/${point(values, 2)}`],
  Q: [4, (way, values) => `curve ${way} ${point(values, 2)} with ${point(values, 0)}`],
  S: [4, (way, values) => `smooth ${way} ${point(values, 2)} with ${point(values, 0)}`],
  T: [2, (way, values) => `smooth ${way} ${point(values, 0)}`],
  A: [
    7,
    (way, values) =>
      `arc ${way} ${point(values, 5)} of ${point(values, 0)} rotate ${values[2]}deg ` +
      `${values[3] ? 'large' : 'small'} ${values[4] ? 'cw' : 'ccw'}`
  ]
};

/** An icon's SVG path as a CSS `shape()`, which grows with its box. */
export function toShape(path: string): string {
  let steps = 'from 0 0';
  for (const [, letter, numbers] of path.matchAll(/([a-z])([^a-z]*)/gi)) {
    let name = letter!.toUpperCase();
    const way = name === letter ? 'to' : 'by';
    if (name === 'Z') steps += ',close';
    const values = numbers!.match(/-?(\d*\.\d+|\d+)/g)?.map(Number) ?? [];
    while (values.length) {
      const [count, say] = commands[name]!;
      steps += `,${say(way, values.splice(0, count))}`;
      if (name === 'M') name = 'L'; // Further points after a move are lines.
    }
  }
  return `shape(${steps})`;
}

/** Looks of buttons, badges and the like as data: tokens of the theme by name, for the element class `look`. */

export type Hue = 'green' | 'red' | 'blue' | 'purple' | 'orange' | 'yellow' | 'teal' | 'gray';
type Shade = 50 | 100 | 200 | 300 | 400 | 500 | 600 | 700 | 800 | 900;
type Surface = 'now' | 'well' | 'later' | 'alert';
type Role = 'plain' | 'text' | 'text-soft' | 'text-faint' | 'brand' | 'brand-hover' | 'brand-off' | 'line';
type Token =
  | `${Hue}-${Shade}`
  | `${'' | 'on-'}${Surface}`
  | `${Surface}-edge`
  | Role
  | 'on-brand'
  | 'on-brand-off'
  | 'white'
  | 'transparent';

/** A colour for both themes, or one for each. */
export type Ink = Token | readonly [light: Token, dark: Token];

export interface Look {
  back: Ink;
  /** The background while the pointer is over it. */
  over: Ink;
  edge: Ink;
  ink: Ink;
}

const surfaces = {
  green: 'well',
  teal: 'well',
  blue: 'now',
  purple: 'now',
  gray: 'now',
  yellow: 'later',
  orange: 'later',
  red: 'alert'
} as const satisfies Record<Hue, Surface>;

/** A light tint of the hue with strong text; at night the surface that means the same. */
export function tint(hue: Hue): Look {
  const night = surfaces[hue];
  return {
    back: [`${hue}-50`, night],
    over: [`${hue}-200`, `${night}-edge`],
    edge: [`${hue}-300`, `${night}-edge`],
    ink: [`${hue}-700`, `on-${night}`]
  };
}

const colorOf = (token: Token) => (token === 'transparent' ? token : `var(--${token})`);

export function lookStyle(look: Partial<Look>): string {
  return Object.entries(look)
    .map(([part, ink]) => {
      const [light, dark] = typeof ink === 'string' ? [ink, ink] : ink;
      return `--${part}-light:${colorOf(light)};--${part}-dark:${colorOf(dark)}`;
    })
    .join(';');
}

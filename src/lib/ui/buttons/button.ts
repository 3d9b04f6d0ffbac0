import { tint, type Hue, type Ink, type Look } from '../theme/look.ts';

const look = (back: Ink, edge: Ink, ink: Ink, over: Ink): Look => ({ back, edge, ink, over });

const colors = {
  white: look('white', 'gray-300', 'gray-600', 'gray-100'),
  gray: look('gray-500', 'gray-400', 'white', 'gray-600'),
  darkGray: look('gray-800', 'gray-700', 'white', 'gray-900'),
  /** The quiet button of a card or a row. */
  dynamicGray: look('plain', 'now-edge', 'on-now', 'now'),
  /** Taken, done. */
  green: look('green-500', 'green-500', 'white', 'green-600'),
  lightGreen: look('green-200', 'transparent', 'green-800', 'green-300'),
  blue: look('blue-700', 'blue-600', 'white', 'blue-800'),
  lightBlue: look('blue-200', 'transparent', 'blue-800', 'blue-300'),
  /** Deletes something. */
  red: look('red-700', 'red-700', 'white', 'red-800'),
  lightRed: look('red-200', 'transparent', 'red-800', 'red-300'),
  orange: look('orange-700', 'orange-700', 'white', 'orange-800'),
  purple: look('purple-600', ['purple-300', 'purple-500'], 'white', 'purple-700'),
  /** Forms of the sign-in. */
  lightPurple: look(
    ['purple-100', 'now'],
    ['purple-300', 'now-edge'],
    ['purple-800', 'on-now'],
    ['purple-200', 'now-edge']
  ),
  yellow: look('yellow-300', 'yellow-400', 'yellow-900', 'yellow-400'),
  /** The first step of something new. */
  teal: look('teal-600', 'teal-600', 'white', 'teal-700'),
  /** The one strong action of a screen. */
  toviraPurple: look('brand', 'transparent', 'on-brand', 'brand-hover'),
  /** Joining. */
  toviraDeepPurple: look(
    ['purple-900', 'purple-600'],
    ['purple-300', 'purple-400'],
    ['purple-100', 'white'],
    ['purple-800', 'purple-700']
  ),
  /** The second choice beside a strong action. */
  toviraGrayPurple: look('transparent', 'text-faint', 'text', 'now')
} as const satisfies Record<string, Look>;

export type ButtonColor = keyof typeof colors;
export type ButtonVariant = 'filled' | 'soft' | 'outline' | 'glow';

const hues: Partial<Record<ButtonColor, Hue>> = {
  green: 'green',
  blue: 'blue',
  red: 'red',
  purple: 'purple',
  orange: 'orange',
  yellow: 'yellow',
  teal: 'teal',
  gray: 'gray',
  dynamicGray: 'gray',
  toviraPurple: 'purple'
};

/** Colours without a hue of their own keep their look in the variants `soft` and `glow`. */
const variants: Record<ButtonVariant, (color: ButtonColor, hue?: Hue) => Look> = {
  filled: (color) => colors[color],
  soft(color, hue) {
    if (!hue || color === 'toviraPurple') return colors[color];
    const soft = tint(hue);
    return { ...soft, edge: soft.over };
  },
  outline(color, hue) {
    if (!hue || color === 'dynamicGray') return { ...colors.toviraGrayPurple, edge: colors[color].edge };
    const soft = tint(hue);
    return { ...soft, back: 'transparent', edge: soft.over, over: soft.back };
  },
  glow: (color, hue) =>
    hue ? look(`${hue}-900`, `${hue}-400`, 'white', `${hue}-800`) : { ...colors[color], ink: 'white' }
};

const mutedHue = (hue: Hue, edge: Ink = [`${hue}-300`, `${hue}-400`]): Partial<Look> => ({
  edge,
  back: [`${hue}-200`, `${hue}-900`],
  ink: [`${hue}-400`, `${hue}-600`]
});
const mutedLight = (hue: Hue): Partial<Look> => ({
  back: [`${hue}-50`, `${hue}-100`],
  ink: [`${hue}-200`, `${hue}-300`]
});

const mutedLooks: Partial<Record<ButtonColor, Partial<Look>>> = {
  green: mutedHue('green'),
  blue: mutedHue('blue'),
  red: mutedHue('red'),
  orange: mutedHue('orange'),
  teal: mutedHue('teal'),
  purple: mutedHue('purple', ['purple-200', 'purple-400']),
  yellow: { edge: ['yellow-200', 'yellow-400'], back: ['yellow-100', 'yellow-900'], ink: ['yellow-300', 'yellow-600'] },
  lightGreen: mutedLight('green'),
  lightBlue: mutedLight('blue'),
  lightRed: mutedLight('red'),
  lightPurple: mutedLight('purple'),
  white: { edge: 'gray-200', back: 'gray-50', ink: 'gray-300' },
  gray: { edge: 'gray-300', back: 'gray-200', ink: 'gray-400' },
  darkGray: { edge: 'gray-500', back: 'gray-600', ink: 'gray-400' },
  dynamicGray: { edge: ['gray-200', 'gray-600'], back: ['gray-50', 'gray-700'], ink: ['gray-300', 'gray-500'] },
  toviraPurple: { back: 'brand-off', ink: 'on-brand-off' }
};

/** `isMuted`: disabled, in colours of its own instead of half transparent. */
export function buttonLook(color: ButtonColor, variant: ButtonVariant, isMuted = false): Look {
  return { ...variants[variant](color, hues[color]), ...(isMuted && mutedLooks[color]) };
}

/** `answer` is only for the buttons that answer a reminder. */
export const buttonSizes = {
  sm: {
    box: 'min-h-8 px-3 py-1.5 text-control-xs',
    icon: 'text-[1.25rem]',
    image: 'w-4',
    gap: 'gap-1.5',
    label: 'text-control-sm',
    side: 'size-8'
  },
  md: {
    box: 'min-h-10 px-5 py-2 text-control-sm',
    icon: 'text-[1.25rem]',
    image: 'w-5',
    gap: 'gap-2',
    label: 'text-control-md',
    side: 'size-10'
  },
  lg: {
    box: 'min-h-12 px-6 py-2.5 text-control-md',
    icon: 'text-[1.5rem]',
    image: 'w-6',
    gap: 'gap-2.5',
    label: 'text-control-lg',
    side: 'size-12'
  },
  answer: {
    box: 'min-h-answer px-4 py-2 text-control-lg',
    icon: 'text-[1.5rem]',
    image: 'w-6',
    gap: 'gap-2.5',
    label: 'text-control-lg font-semibold',
    side: 'size-16'
  }
};
export type ButtonSize = keyof typeof buttonSizes;

export const buttonShapes = {
  default: 'rounded-button',
  rounded: 'rounded-row',
  pill: 'rounded-pill',
  square: 'rounded-button p-0',
  circle: 'rounded-full p-0'
};
export type ButtonShape = keyof typeof buttonShapes;

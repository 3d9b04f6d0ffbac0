import type { ButtonColor } from '../buttons/button.ts';
import type { Hue, Look } from '../theme/look.ts';

/** The colours of a picker on a wide screen, and of its buttons everywhere. */
interface PickerTheme {
  /** The band behind the chosen row; its text is white. */
  highlight: string;
  /** The box, its edge, and the rows beside the band. */
  look: Look;
  doneColor: ButtonColor;
  cancelColor: ButtonColor;
}

const tinted = (hue: Hue): Look => ({
  back: [`${hue}-50`, 'plain'],
  over: [`${hue}-100`, 'plain'],
  edge: [`${hue}-200`, 'line'],
  ink: [`${hue}-600`, `${hue}-300`]
});

const theme = (hue: Hue, highlight: string, doneColor: ButtonColor, cancelColor: ButtonColor): PickerTheme => ({
  highlight,
  look: tinted(hue),
  doneColor,
  cancelColor
});

export const pickerThemes = {
  purple: theme('purple', '#7490b4', 'toviraPurple', 'lightPurple'),
  toviraPurple: theme('purple', '#6750a4', 'toviraPurple', 'lightPurple'),
  blue: theme('blue', '#1d4ed8', 'blue', 'lightBlue'),
  green: theme('green', '#15803d', 'green', 'lightGreen'),
  red: theme('red', '#b91c1c', 'red', 'lightRed'),
  orange: theme('orange', '#c2410c', 'orange', 'white'),
  gray: theme('gray', '#6b7280', 'gray', 'white'),
  darkGray: theme('gray', '#1f2937', 'darkGray', 'dynamicGray')
} as const satisfies Record<string, PickerTheme>;
export type PickerThemeName = keyof typeof pickerThemes;

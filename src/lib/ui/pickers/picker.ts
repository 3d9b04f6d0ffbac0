import type { HTMLButtonAttributes } from 'svelte/elements';
import type { ButtonColor } from '../buttons/button.ts';
import type { PickerThemeName } from './pickerThemes.ts';
import type { WheelSelectionStyle } from '../wheels/wheelSelectionStyle.ts';

/** How the open picker looks. */
export interface PickerLook {
  /** The title: a string key or a text. */
  formLabel?: string;
  /** An icon class, above the title on a wide screen. */
  icon?: string;
  desktopTheme?: PickerThemeName;
  doneText?: string;
  cancelText?: string;
  doneButtonColor?: ButtonColor;
  cancelButtonColor?: ButtonColor;
  doneButtonClass?: string;
  cancelButtonClass?: string;
}

/** How the field looks that opens it. Texts are string keys or texts. */
export interface PickerField extends Omit<HTMLButtonAttributes, 'value' | 'class' | 'onchange' | 'children'> {
  placeholder?: string;
  triggerLabel?: string;
  triggerLabelClass?: string;
  /** Draws the field as a card with this caption. */
  cardLabel?: string;
  prefixIcon?: string;
  errorMessage?: string;
  warningMessage?: string;
  containerClass?: string;
  triggerClass?: string;
  triggerTextClass?: string;
}

/** What date, time and option pickers have in common. */
export interface PickerProps extends PickerLook, PickerField {
  /** Without it, the person's own. */
  wheelSelectionStyle?: WheelSelectionStyle;
}

// prettier-ignore
const lookNames = ['formLabel', 'icon', 'desktopTheme', 'doneText', 'cancelText', 'doneButtonColor', 'cancelButtonColor',
  'doneButtonClass', 'cancelButtonClass'] as const satisfies (keyof PickerLook)[];

/** Divides the props of a picker: its popup takes the look, its field the rest. */
export function splitPickerProps<Props extends PickerLook & PickerField>(props: Props) {
  const look: PickerLook = Object.fromEntries(lookNames.map((name) => [name, props[name]]));
  const field = { ...props };
  for (const name of lookNames) delete field[name];
  return { look, field: field as Omit<Props, keyof PickerLook> };
}

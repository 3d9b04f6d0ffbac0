import type { HTMLButtonAttributes } from 'svelte/elements';
import type { ButtonColor } from './button.ts';
import type { PickerThemeName } from './pickerThemes.ts';
import type { WheelSelectionStyle } from './wheelSelectionStyle.ts';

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

/** Divides the props of a picker: its popup takes these, its field the rest. */
export function splitPickerProps<Props extends PickerLook & PickerField>({
  formLabel,
  icon,
  desktopTheme,
  doneText,
  cancelText,
  doneButtonColor,
  cancelButtonColor,
  doneButtonClass,
  cancelButtonClass,
  ...field
}: Props) {
  const look: PickerLook = {
    formLabel,
    icon,
    desktopTheme,
    doneText,
    cancelText,
    doneButtonColor,
    cancelButtonColor,
    doneButtonClass,
    cancelButtonClass
  };
  return { look, field };
}

/** A row of colours with its dialog. */
export interface ColorKind {
  presets: Record<string, string>;
  focusPrefix: string;
  dialogId: string;
  event: string;
  /** The area of the dialog's texts. */
  texts: string;
  /** Stands before the three channels in the dialog's preview. */
  previewLead: string;
}

export interface ColorStore {
  subscribe(run: (value: string) => void): () => void;
  set(color: string): void | Promise<void>;
}

export const buttonColors: ColorKind = {
  presets: { Gray: '#4B5563', Blue: '#3F83F8', Green: '#45A560', Red: '#E02424', Purple: '#AF52DE', Violet: '#5856D6' },
  focusPrefix: 'option-button-color-',
  dialogId: 'dialog-select-custom-button-color',
  event: 'controlDialogSelectCustomButtonColor',
  texts: 'DIALOG_SELECT_CUSTOM_BUTTON_COLOR',
  previewLead: 'RGB '
};

export const solidColors: ColorKind = {
  presets: {
    Black: '#000000',
    Blue: '#3F83F8',
    Green: '#34C759',
    LightBlue: '#7AC6F5',
    Purple: '#AF52DE',
    Violet: '#5856D6',
    White: '#FFFFFF'
  },
  focusPrefix: 'option-button-solid-color-',
  dialogId: 'dialog-select-custom-solid-color',
  event: 'controlDialogSelectCustomSolidColor',
  texts: 'DIALOG_SELECT_CUSTOM_SOLID_COLOR',
  previewLead: 'RGB'
};

/** Red, green and blue; nothing for a text that is no colour. */
export const toChannels = (color: string) =>
  /^#(\p{AHex}{2})(\p{AHex}{2})(\p{AHex}{2})$/u
    .exec(color)
    ?.slice(1)
    .map((pair) => parseInt(pair, 16));

export const toHex = (channels: number[]) =>
  `#${channels.map((channel) => channel.toString(16).padStart(2, '0')).join('')}`.toUpperCase();

export function isLight(color: string): boolean {
  const [red = 0, green = 0, blue = 0] = toChannels(color) ?? [];
  return 299 * red + 587 * green + 114 * blue > 186_000;
}

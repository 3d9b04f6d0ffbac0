/** The characters of a PIN, one a box. */
export type Pin = string[];

export const pinLength = 6;
export const emptyPin = (): Pin => Array<string>(pinLength).fill('');
export const isPinComplete = (pin: Pin) => pin.join('').length === pinLength;

/** What is left out of a text that is pasted. */
export const pasteFilters = { digitsOnly: /[^0-9]/g, anyCharacter: /\s/g };
export type PasteFilter = keyof typeof pasteFilters;

/** Writes a text into the boxes from one of them on, and answers the box that has the focus next. */
export function pastePin(pin: Pin, index: number, text: string, filter: PasteFilter): { pin: Pin; next: number } {
  const kept = [...text.replace(pasteFilters[filter], '')].slice(0, pinLength);
  return {
    pin: pin.map((character, box) => kept[box - index] ?? character),
    next: Math.min(index + kept.length, pinLength - 1)
  };
}

/**
 * What came out of typing into a box: one character, or a whole code from the keyboard's suggestion. A second character
 * replaces the first, wherever the cursor stood.
 */
export function readTyped(before: string, typed: string): string {
  return typed.length === 2 && before ? typed.replace(before, '') : typed;
}

// A background is one text: a colour, the address of a picture or a film, or the id of one of the user's own pictures.

export const isColor = (value: string) => value.startsWith('#');
export const isOwnPictureId = (value: string) => value.startsWith('custom_');

export const pickRandom = <Item>(items: readonly Item[]): Item | undefined =>
  items[Math.floor(Math.random() * items.length)];

export const backgroundKey = (name: string) => `TOVIRA.TV.PAGES.OPTIONS.VISUAL_CUSTOMIZATION.BACKGROUND.${name}`;

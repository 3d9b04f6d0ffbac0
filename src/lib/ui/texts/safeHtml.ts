import DOMPurify from 'dompurify';

/**
 * `text`: translated texts and the app's own sentences. `dialog`: titles and descriptions that callers write. `entry`:
 * a whole row with its picture, as the language service sends it.
 */
const allowedTags = {
  text: ['strong', 'b', 'em', 'i', 'small', 'br', 'span', 'a', 'ol', 'ul', 'li'],
  dialog: ['strong', 'b', 'br', 'span'],
  entry: ['strong', 'b', 'em', 'i', 'small', 'br', 'span', 'div', 'p', 'img']
};
export type Markup = keyof typeof allowedTags;

/** HTML in which only the known marks act; every other tag shows as the characters it is written with. */
export function toSafeHtml(text: string, markup: Markup): string {
  const tags = allowedTags[markup];
  const known = new RegExp(`<(?!/?(?:${tags.join('|')})(?:\\s[^<>]*)?/?>)`, 'gi');
  const html = text.replace(known, '&lt;');
  return DOMPurify.sanitize(html, {
    ALLOWED_TAGS: tags,
    ALLOWED_ATTR: ['class', 'href', 'target', 'rel', 'src', 'alt']
  });
}

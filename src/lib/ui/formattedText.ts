import DOMPurify from 'dompurify';

/** `text`: translated texts and the app's own sentences. `dialog`: titles and descriptions that callers write. */
const allowedTags = {
  text: ['strong', 'b', 'em', 'i', 'small', 'br', 'span', 'a', 'ol', 'ul', 'li'],
  dialog: ['strong', 'b', 'br', 'span']
};
export type Markup = keyof typeof allowedTags;

const characterReferences: Record<string, string> = {
  '&': '&amp;',
  '<': '&lt;',
  '>': '&gt;',
  '"': '&quot;',
  "'": '&#39;'
};

/** For names, error messages and whatever else people or services wrote, before it goes into a formatted text. */
export function escapeMarkup(value: unknown): string {
  return String(value ?? '').replace(/[&<>"']/g, (character) => characterReferences[character]!);
}

/** HTML in which only the known marks act; every other tag shows as the characters it is written with. */
export function toSafeHtml(text: string, markup: Markup): string {
  if (!/[<&]/.test(text)) return escapeMarkup(text);
  const tags = allowedTags[markup];
  const known = new RegExp(`<(?!/?(?:${tags.join('|')})(?:\\s[^<>]*)?/?>)`, 'gi');
  const html = text.replace(known, '&lt;');
  // While a page is prerendered there is no DOM, and no text but our own.
  if (!DOMPurify.isSupported) return html;
  return DOMPurify.sanitize(html, { ALLOWED_TAGS: tags, ALLOWED_ATTR: ['class', 'href', 'target', 'rel'] });
}

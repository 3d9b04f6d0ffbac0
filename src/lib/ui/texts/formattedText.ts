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

/**
 * A name for the middle of a sentence, without the signs that turn the direction of writing: they would turn the rest of
 * the sentence, too. That every `<b>` is isolated isn't enough, as a name can hold the sign that ends that.
 */
export const withoutTurns = (name: unknown): string => String(name ?? '').replace(/[\u202A-\u202E\u2066-\u2069]/g, '');

/** A name or title inside a formatted text: in bold, and shown as it was typed. */
export const boldName = (value: unknown): string => `<b>${escapeMarkup(withoutTurns(value))}</b>`;

export type TextPart = { text: string; tag?: 'strong' | 'em' | 'br' };

/** The parts of a text whose only marks are bare `strong`, `em` and `br`, none inside another; else undefined. */
export function splitSimpleMarks(text: string): TextPart[] | undefined {
  const parts = text.split(/(<strong>[^<]*<\/strong>|<em>[^<]*<\/em>|<br>)/).map((piece, index): TextPart => {
    if (index % 2 === 0) return { text: piece };
    const [, tag, inside] = /^<(\w+)>([^<]*)/.exec(piece)!;
    return { text: inside!, tag: tag as TextPart['tag'] };
  });
  return parts.some((part) => /<|&[#\w]/.test(part.text)) ? undefined : parts.filter((part) => part.text || part.tag);
}

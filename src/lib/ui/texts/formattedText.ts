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

/** A name or title inside a formatted text: in bold, and shown as it was typed. */
export const boldName = (value: unknown): string => `<b>${escapeMarkup(value)}</b>`;

export function capitalizeFirst(value: unknown): string {
  const text = String(value).trim();
  return text.charAt(0).toUpperCase() + text.slice(1);
}

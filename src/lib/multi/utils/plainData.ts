const secretNames = /(password|otp|pin|token|secret|linkCode|^code)$/i;
const longestText = 2000;
const longestList = 100;
const deepest = 6;

export const isRecord = (value: unknown): value is Record<string, unknown> =>
  typeof value === 'object' && value !== null && !Array.isArray(value);

/** Whether a value from outside is of the sample's kind and has all that the sample has. Null is like anything. */
export function isLike(sample: unknown, value: unknown): boolean {
  if (sample === null) return true;
  if (Array.isArray(sample)) return Array.isArray(value) && value.every((entry) => isLike(sample[0] ?? null, entry));
  if (!isRecord(sample)) return typeof value === typeof sample;
  return isRecord(value) && Object.entries(sample).every(([field, own]) => isLike(own, value[field]));
}

/** What can be used of the value: a list loses the entries that are unlike the sample's first one. Else undefined. */
export function pickLike<Value>(sample: unknown, value: Value): Value | undefined {
  if (!Array.isArray(sample) || !Array.isArray(value)) return isLike(sample, value) ? value : undefined;
  return value.filter((entry) => isLike(sample[0] ?? null, entry)) as Value;
}

/**
 * A copy of any value that is safe to log, store and send: plain data without secrets, cycles, functions or masses of
 * text. Never fails.
 */
export function toPlainData(value: unknown, name = '', ancestors: unknown[] = []): unknown {
  try {
    if (typeof value === 'function' || typeof value === 'symbol') return undefined;
    if (value !== undefined && value !== null && value !== '' && secretNames.test(name)) return '[hidden]';
    if (typeof value === 'bigint') return String(value);
    if (typeof value === 'string' && value.length > longestText) return `${value.slice(0, longestText)}…`;
    if (typeof value !== 'object' || value === null) return value;
    if (ancestors.includes(value)) return '[circular]';
    if (ancestors.length === deepest) return '[deeper]';
    if (value instanceof Error) return { name: value.name, message: value.message };
    if ('toJSON' in value && typeof value.toJSON === 'function') return toPlainData(value.toJSON(), name, ancestors);

    const path = [...ancestors, value];
    if (Array.isArray(value)) return value.slice(0, longestList).map((entry) => toPlainData(entry, '', path));
    if (typeof EventTarget !== 'undefined' && value instanceof EventTarget) return `[${value.constructor.name}]`;
    return Object.fromEntries(Object.entries(value).map(([key, entry]) => [key, toPlainData(entry, key, path)]));
  } catch {
    return '[unreadable]'; // A getter or `toJSON` that throws; a report is worth more than this one value.
  }
}

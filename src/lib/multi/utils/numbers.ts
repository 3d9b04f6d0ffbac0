export const clamp = (value: number, least: number, most: number) => Math.min(most, Math.max(least, value));

/** "day" or "days", for English words that take a plain "s". */
export const plural = (count: number, word: string) => (count === 1 ? word : `${word}s`);

/** "1 day", "7 days". */
export const counted = (count: number, word: string) => `${count} ${plural(count, word)}`;

import { derived, fromStore } from 'svelte/store';
import { withoutTurns } from '#ui/texts/formattedText.ts';
import { activeSeniorLink, activeSeniorProfileId, subjectProfile } from './declarations.ts';

/** As the band on top of the page calls her, but "my wife" amid a sentence. Empty in one's own profile. */
const managed = fromStore(
  derived([activeSeniorProfileId, activeSeniorLink, subjectProfile], ([id, link, person]) => {
    const name = withoutTurns(link?.seniorTitle || person?.nickname).trim();
    return id && (name.replace(/^My /, 'my ') || 'the senior');
  })
);

const verbs: Record<string, string> = { do: 'does', need: 'needs', prefer: 'prefers' };

/**
 * Words to the person on screen, as they must read for whoever sits there: a caregiver in Margaret's profile reads
 * "Margaret's" in place of "your". Only for what they would take for their own, with harm; all else stays as it is.
 * `toManager` stands in for words that don't say whose it is. In a formatted text, `escapeMarkup` belongs around it.
 */
export function nameSubject(text: string, toManager = text): string {
  const name = managed.current;
  if (!name) return text;
  return toManager.replace(/\b(?:your|my|you (do|need|prefer))\b/gi, (words, verb?: string) => {
    const said = verb ? `${name} ${verbs[verb]}` : `${name}'s`;
    return /^[A-Z]/.test(words) ? said[0]!.toUpperCase() + said.slice(1) : said;
  });
}

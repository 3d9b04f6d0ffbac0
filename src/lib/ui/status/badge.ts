/*
 * Turns a hue and a variant into theme tokens: a light tint, an outline edged in its text colour,
 * or solid.
 */
import { tint, type Hue, type Look } from '../theme/look.ts';

export type BadgeVariant = 'soft' | 'outline' | 'filled';

export function badgeLook(color: Hue, variant: BadgeVariant): Look {
  const soft = tint(color);
  if (variant === 'soft') return soft;
  if (variant === 'outline') return { ...soft, back: 'transparent', edge: soft.ink };
  return { back: `${color}-700`, over: `${color}-700`, edge: `${color}-700`, ink: 'white' };
}

/* The time in which one person uses this device. With its end, everything of theirs must be gone. */

const forgetters = new Set<() => void>();
let sessionNumber = 0;

/** Whoever keeps something of the signed-in person outside `declarations.ts` names here how to forget it. */
export function forgetAtSignOut(forget: () => void): void {
  forgetters.add(forget);
}

export function endSessionOfPerson(): void {
  sessionNumber++;
  for (const forget of forgetters) forget();
}

/** Guards an answer that was asked for by one person and arrives when another one uses the device. */
export function guardSession(): () => void {
  const asked = sessionNumber;
  return () => {
    if (asked !== sessionNumber) throw new Error('The person who asked has signed out.');
  };
}

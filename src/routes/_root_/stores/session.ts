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

/** Tells later whether the person who uses the device now still does: whatever arrives for another one comes to nothing. */
export function rememberSession(): () => boolean {
  const remembered = sessionNumber;
  return () => remembered === sessionNumber;
}

/** Guards an answer that was asked for by one person and arrives when another one uses the device. */
export function guardSession(): () => void {
  const isSameSession = rememberSession();
  return () => {
    if (!isSameSession()) throw new Error('The person who asked has signed out.');
  };
}

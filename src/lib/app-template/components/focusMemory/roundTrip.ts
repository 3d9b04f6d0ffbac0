/** Where somebody was when they opened another page, kept for as long as they may come straight back. */
export interface SavedNavigationState {
  originPath: string;
  /** Null for a button that leads somewhere by code: the first page that opens is its destination. */
  destinationPath: string | null;
  state: { focusId: string; scrollPositions: Record<string, { top: number; left: number }> };
}

/** "/tv/options/" and "/tv/options" are the same page. */
export function normalizePath(path = ''): string {
  let decoded = path;
  try {
    decoded = decodeURIComponent(path);
  } catch {
    // A stray "%": the path counts as it is written.
  }
  return decoded.replace(/(.)\/$/, '$1');
}

/** What is left of the memory after a change of page: it survives only the way there and back. */
export function checkNavigation(
  saved: SavedNavigationState,
  from: string,
  to: string,
  log: (message: string) => void
): SavedNavigationState | undefined {
  const { originPath, destinationPath } = saved;
  const isKnown = (path: string) => path === originPath || path === destinationPath;
  if (!isKnown(from) && !isKnown(to)) return void log(`CLEARING (LOST): ${from} -> ${to}`);

  log(`VALIDATING (afterNavigate): ${from} -> ${to}`);
  if (to === destinationPath) log(`TARGET MATCHED: ${to}`);
  else if (to === originPath) log(`RETURNING TO ORIGIN: ${to}`);
  else if (destinationPath === null && from === originPath) {
    log(`LOCKED DYNAMIC DEST: ${to}`);
    return { ...saved, destinationPath: to };
  } else {
    log('CLEARING STATE: MISMATCH');
    return void log(`EXPECTED DEST: ${destinationPath ?? 'dynamic'} | ACTUAL TO: ${to}`);
  }
  return saved;
}

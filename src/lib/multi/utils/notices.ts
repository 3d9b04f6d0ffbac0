interface Notice {
  id: string | number;
  message: string;
}

const storageKey = 'config.notices';
const mostNotices = 9;

function parse<Value>(text: string | null): Value | null {
  try {
    return text ? JSON.parse(text) : null;
  } catch {
    return null; // Anybody can write anything into an address.
  }
}

/**
 * The message of the page address's `notice` parameter, a JSON text of {id, message}; null when there is none or this
 * browser session has had it.
 */
export function takeNotice(parameter: string | null): string | null {
  const notice = parse<Notice>(parameter);
  if (!notice?.id || typeof notice.message !== 'string' || !notice.message) return null;
  try {
    const stored = parse<Notice[]>(sessionStorage.getItem(storageKey));
    const shown = Array.isArray(stored) ? stored : [];
    if (shown.some((one) => one?.id === notice.id)) return null;
    sessionStorage.setItem(storageKey, JSON.stringify([notice, ...shown].slice(0, mostNotices)));
  } catch {
    // Full or blocked storage: better twice than never.
  }
  return notice.message;
}

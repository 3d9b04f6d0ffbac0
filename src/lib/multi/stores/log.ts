import { get } from 'svelte/store';
import { persistedAsyncStore } from '../reimplement/persistedStore.ts';
import { toPlainData } from '../utils/plainData.ts';
import { formatDateTime } from '../utils/time.ts';

export interface LogEntry {
  id: string;
  /** A text once it was stored. */
  createdAt: Date | string;
  type: 'error' | 'info' | 'debug';
  description: string;
  functionName: string;
  filePath: string;
  params: Record<string, unknown>;
  metadata: Record<string, unknown>;
  /** The `ClientError`; once stored, only its data. */
  error?: unknown;
  /** Written by the native side of the app. */
  isNative?: boolean;
}

/** Of each side, native and page. */
const mostEntries = 500;

/** What went wrong on this device lately, for the event-log dialogs. */
export const logs = persistedAsyncStore<LogEntry[]>('multi.logging.logs:v1', [], {
  like: [{ type: '', description: '' }]
});

export function addLog(entry: Omit<LogEntry, 'id' | 'createdAt'>): void {
  const added: LogEntry = {
    ...entry,
    params: toPlainData(entry.params) as LogEntry['params'],
    id: crypto.randomUUID(),
    createdAt: new Date()
  };
  logs.update((entries) => {
    const all = [...entries, added];
    const side = (isNative: boolean) => all.filter((one) => !!one.isNative === isNative).slice(-mostEntries);
    return [...side(true), ...side(false)];
  });
}

/** Moves a moment so that its local fields read in UTC. */
function inUtc(moment: Date | string): Date {
  const date = new Date(moment);
  return new Date(date.getTime() + date.getTimezoneOffset() * 60_000);
}

/** The newest native entries, newest first, a line each: "05/03/2026 09:07:03 E Request failed". */
export function getNativeLogLines(count = 100): string[] {
  const newest = get(logs).filter((entry) => entry.isNative).slice(-count).reverse(); // prettier-ignore
  return newest.map(
    ({ createdAt, type, description }) =>
      `${formatDateTime(inUtc(createdAt))} ${type.charAt(0).toUpperCase()} ${description}`
  );
}

export function clearLogs(): void {
  logs.set([]);
}

/*
 * Holds the persisted filter choices of the log dialog and turns log entries into a filtered,
 * sorted list with formatted times.
 */
import { persistedSyncStore } from '#lib/multi/reimplement/persistedStore.ts';
import type { LogEntry } from '#lib/multi/stores/log.ts';
import { formatDateTime } from '#lib/multi/utils/time.ts';

export const logTypes = {
  info: { label: 'Info', iconClass: 'icon-info-fill text-voice' },
  error: { label: 'Error', iconClass: 'icon-warning-circle-fill text-error' },
  debug: { label: 'Debug', iconClass: 'icon-bug-fill text-soft' }
};

export const typeFilter = persistedSyncStore<LogEntry['type'] | 'all'>('dialogLogs.typeFilter:v1', 'all');
export const isNativeFilter = persistedSyncStore('dialogLogs.isNativeFilter:v1', false);

/**
 * An entry without a creation time counts as 1970, so it sorts behind the dated ones.
 */
const momentOf = ({ createdAt }: LogEntry) => new Date(createdAt ?? 0);
export const formatLogTime = (entry: LogEntry) => formatDateTime(momentOf(entry));

/** Newest first. Without `isNative` the entries of both sides count. */
export function filterLogs(entries: LogEntry[], type: LogEntry['type'] | 'all', isNative?: boolean): LogEntry[] {
  // With `isNative` undefined, each entry is compared with its own side and passes. `filter`
  // returns a new array, so reversing and sorting leave the caller's `entries` untouched.
  return entries
    .filter((entry) => (type === 'all' || entry.type === type) && (isNative ?? !!entry.isNative) === !!entry.isNative)
    .reverse() // Of two in the same millisecond, the one that was added later.
    .sort((a, b) => momentOf(b).getTime() - momentOf(a).getTime());
}

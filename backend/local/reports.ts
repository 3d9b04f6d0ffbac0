// Error reports and statistics that the app sent, kept for people and tests to read.

export type Report = { at: string; path: string; body: unknown };

export type Reports = {
  add(path: string, body: unknown): void;
  /** Newest first. */
  list(): Report[];
};

const kept = 1000;

export function createReports(now: () => Date): Reports {
  const reports: Report[] = [];
  return {
    add(path, body) {
      reports.unshift({ at: now().toISOString(), path, body });
      reports.length = Math.min(reports.length, kept);
    },
    list: () => reports
  };
}

/** The group of every error and statistics report. */
export const ActionGroup = {
  SEARCH: 'SEARCH',
  DOWNLOAD: 'DOWNLOAD',
  INSTALL: 'INSTALL',
  MARKETING: 'MARKETING',
  STATISTICS: 'STATISTICS',
  USER_WARNINGS: 'USER_WARNINGS',
  USER_ERRORS: 'USER_ERRORS',
  SYSTEM_GENERAL_LOG: 'SYSTEM_GENERAL_LOG',
  SYSTEM_DEBUG_LOG: 'SYSTEM_DEBUG_LOG',
  SYSTEM_ERRORS: 'SYSTEM_ERRORS',
  API_ERRORS: 'API_ERRORS'
} as const;
export type ActionGroup = keyof typeof ActionGroup;

/** Durations in milliseconds. */
export const timeUnits = {
  SECOND: 1000,
  MINUTE: 60_000,
  THIRTY_MINUTES: 1_800_000,
  HOUR: 3_600_000,
  DAY: 86_400_000,
  WEEK: 604_800_000,
  MONTH: 2_592_000_000,
  YEAR: 31_536_000_000
} as const;

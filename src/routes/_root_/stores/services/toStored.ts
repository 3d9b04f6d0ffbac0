import { toMillis } from '../records/times.ts';

/** A date that lay in local storage is a text. Only its field's name tells it from a text that somebody typed. */
const dateText = /^\d{4}-\d\d-\d\dT\d\d:\d\d:\d\d\.\d{3}Z$/;
const timeField = /(At|Time|Dates?|Until|birthday|lastActive|lastCheckIn|lastUpdated)$/;

type TimestampClass = new (seconds: number, nanoseconds: number) => object;

/**
 * A value as the database takes it, however deep: every kind of `Time` is a real timestamp, and what is undefined is
 * left out. So whatever was read, from the server or from local storage, can be written back.
 */
export function toStored(value: unknown, Timestamp: TimestampClass, field = ''): unknown {
  if (typeof value === 'string' && timeField.test(field) && dateText.test(value)) return new Date(toMillis(value));
  if (typeof value !== 'object' || value === null) return value;
  if (Array.isArray(value)) {
    return value.filter((item) => item !== undefined).map((item) => toStored(item, Timestamp, field));
  }
  const { seconds, nanoseconds } = value as Record<string, unknown>;
  if (typeof seconds === 'number' && typeof nanoseconds === 'number') return new Timestamp(seconds, nanoseconds);
  // Dates, and the database's own words such as "the server's time".
  if (Object.getPrototypeOf(value) !== Object.prototype) return value;
  const given = Object.entries(value).filter(([, inner]) => inner !== undefined);
  return Object.fromEntries(given.map(([name, inner]) => [name, toStored(inner, Timestamp, name)]));
}

import { toMillis } from '#stores/records/times.ts';
import type { VitalReading } from '#stores/records/types.ts';

/** Of a list that may still hold somebody else's, this person's readings, newest first. */
export const readingsOf = (seniorId: string, list: VitalReading[]): VitalReading[] =>
  list
    .filter((reading) => reading.seniorProfileId === seniorId)
    .sort((one, other) => toMillis(other.measuredAt) - toMillis(one.measuredAt));

/** How the newest read of a component stands. */
export class ReadingsLoad {
  isLoading = $state(true);
  hasFailed = $state(false);
  #read: () => Promise<boolean>;
  #newest = 0;

  constructor(read: () => Promise<boolean>) {
    this.#read = read;
  }

  /** For `LoadFailure`: that the readings couldn't be read must never look as if there were none. */
  failure(shown: VitalReading[]) {
    const advice = shown.length
      ? 'These are the last known ones; some may be missing.'
      : 'Please check your connection.';
    return { text: `Couldn't load the readings. ${advice}`, onretry: () => void this.start() };
  }

  start(): Promise<void> {
    this.isLoading = true;
    this.hasFailed = false;
    return this.refresh();
  }

  /** Reads behind what is shown. */
  async refresh(): Promise<void> {
    const number = ++this.#newest;
    const isRead = await this.#read();
    if (number !== this.#newest) return;
    this.isLoading = false;
    this.hasFailed = !isRead;
  }
}

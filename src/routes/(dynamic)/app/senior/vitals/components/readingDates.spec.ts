import { expect, test, vi } from 'vitest';
import { activeSeniorProfileId, seniorZones } from '#stores/records/declarations.ts';
import { formatMeasuredAt, formatRowDateTime } from './readingDates.ts';

test.each([
  ['2026-12-26T16:00:09Z', 'Today', '01:00:09', 'Measured 27/12/26 at 01:00'],
  ['2026-12-26T14:59:59Z', 'Yesterday', '23:59:59', 'Measured 26/12/26 at 23:59'],
  ['2026-12-25T14:59:59Z', '25/12/26', '23:59:59', 'Measured 25/12/26 at 23:59']
])("a reading of %s stands on a day of the senior's: %s, %s", (measuredAt, date, time, sentence) => {
  vi.useFakeTimers({ now: new Date('2026-12-26T17:00:00Z') });
  seniorZones.set({ margaret: { routines: 'Asia/Tokyo', devices: '' } });
  activeSeniorProfileId.set('margaret');
  expect(formatRowDateTime(measuredAt)).toEqual({ date, time });
  expect(formatMeasuredAt(measuredAt)).toBe(sentence);
});

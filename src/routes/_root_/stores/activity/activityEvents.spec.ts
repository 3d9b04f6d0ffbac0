import { expect, test } from 'vitest';
import { withoutRepeats } from './activityEvents.ts';
import type { ActivityEvent } from '../records/types.ts';

test('like events less than a minute apart show once, but for the doses of two days', () => {
  const at = (id: string, seconds: number, own?: object) =>
    ({
      id,
      seniorId: 'margaret',
      type: 'medication_taken',
      createdAt: new Date(seconds * 1000),
      ...own
    }) as ActivityEvent;
  const events = [
    at('new', 200),
    at('repeat', 141),
    at('other', 141, { subtitle: '09:00' }),
    at("yesterday's", 140, { metadata: { scheduledTimeMs: 1 } }),
    at('old', 139)
  ];
  expect(withoutRepeats(events).map(({ id }) => id)).toEqual(['new', 'other', "yesterday's", 'old']);
});

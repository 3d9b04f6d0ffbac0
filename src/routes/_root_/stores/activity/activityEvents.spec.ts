import { expect, test } from 'vitest';
import { withoutRepeats } from './activityEvents.ts';
import type { ActivityEvent } from '../records/types.ts';

test('like events less than a minute apart show once', () => {
  const at = (id: string, seconds: number, subtitle = 'glucose: 5') =>
    ({
      id,
      seniorId: 'margaret',
      type: 'vital_recorded',
      subtitle,
      createdAt: new Date(seconds * 1000)
    }) as ActivityEvent;
  const events = [at('new', 200), at('repeat', 141), at('other', 141, 'glucose: 6'), at('old', 139)];
  expect(withoutRepeats(events).map(({ id }) => id)).toEqual(['new', 'other', 'old']);
});

import { expect, test } from 'vitest';
import { outcomeOf } from './outcomes.ts';

test.each([
  ['executed', 'taken', 'taken'],
  ['active', 'taken', 'taken'], // The backend closes it in a moment.
  ['timeout', 'taken', 'taken'],
  ['timeout', 'none', 'missed'],
  ['executed', 'lost', 'missed'],
  ['snoozed', 'lost', undefined],
  ['executed', 'none', undefined],
  ['cancelled', 'none', undefined],
  ['failed', 'none', 'failed']
] as const)('%s with the answer "%s" is %s', (status, userAction, outcome) => {
  expect(outcomeOf({ status, userAction })).toBe(outcome);
});

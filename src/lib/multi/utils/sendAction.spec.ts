import { expect, test, vi } from 'vitest';
import type { ActionReport } from '../stores/eventBus.ts';
import { createReportQueue } from './sendAction.ts';

const report = (value: string): ActionReport => ({ group: 'API_ERRORS', command: 'POST', value, description: '' });

test('hands reports on one by one, without direct repeats within five seconds', async () => {
  vi.useFakeTimers();
  const sent: string[] = [];
  const add = createReportQueue(async ({ value }) => {
    sent.push(`${value} begins`);
    await new Promise((resolve) => setTimeout(resolve, 10));
    sent.push(`${value} ends`);
    if (value === 'B') throw new Error('lost');
  });
  const print = vi.spyOn(console, 'error').mockReturnValue();
  for (const value of ['A', 'A', 'B', 'A']) add(report(value));
  await vi.advanceTimersByTimeAsync(100);
  expect(sent).toEqual(['A begins', 'A ends', 'B begins', 'B ends', 'A begins', 'A ends']);
  expect(print).toHaveBeenCalledOnce();

  await vi.advanceTimersByTimeAsync(5000);
  add(report('A'));
  await vi.advanceTimersByTimeAsync(100);
  expect(sent).toHaveLength(8);
});

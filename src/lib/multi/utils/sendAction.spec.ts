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

test('a page that is left takes along what fails then, one that stays reports it later', async () => {
  vi.useFakeTimers();
  const sent: string[] = [];
  const add = createReportQueue(async ({ value }) => void sent.push(value));
  const happen = (event: string) => window.dispatchEvent(Object.assign(new Event(event), { persisted: true }));
  const wait = (seconds: number) => vi.advanceTimersByTimeAsync(seconds * 1000);

  happen('beforeunload');
  add(report('a download'));
  await wait(5);
  expect(sent).toEqual([]);
  await wait(5);
  expect(sent).toEqual(['a download']);

  happen('beforeunload');
  add(report('broken off'));
  await wait(1);
  happen('pagehide');
  happen('pageshow');
  add(report('broken off, too'));
  await wait(2);
  add(report('after the return'));
  await wait(20);
  expect(sent).toEqual(['a download', 'after the return']);
});

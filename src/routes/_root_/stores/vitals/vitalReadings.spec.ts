import { expect, test, vi } from 'vitest';
import { listenToList } from '../services/listen.ts';
import { subscribeTvVitals, tvVitalTypes } from './vitalReadings.ts';

vi.mock('../services/listen.ts', () => ({ listenToList: vi.fn(() => () => {}) }));

test("a TV's listener that fails is no empty list, and starts again until it is stopped", () => {
  vi.useFakeTimers();
  vi.spyOn(console, 'error').mockImplementation(() => {});
  const { calls } = vi.mocked(listenToList).mock;
  const fail = () => calls.at(-1)![2]!(new Error('Refused'));
  const [onChange, onLive] = [vi.fn(), vi.fn()];
  const stop = subscribeTvVitals('margaret', onChange, onLive);
  for (const [source] of calls) source.onLive!(true);
  expect(onLive).toHaveBeenLastCalledWith(true);

  fail();
  expect(onChange).not.toHaveBeenCalled();
  expect(onLive).toHaveBeenLastCalledWith(false);
  vi.advanceTimersByTime(30_000);
  fail();
  stop();
  vi.advanceTimersByTime(30_000);
  expect(calls).toHaveLength(tvVitalTypes.length + 1);
});

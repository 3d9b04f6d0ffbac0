/*
 * Presses a tile at given gaps on a fake clock, lets the timers run out, and compares which
 * callbacks answered.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { createTilePress } from './tilePress.ts';

afterEach(() => void vi.useRealTimers());

// 50 and 600 are the inclusive bounds of a double press. The eight quick repeats count as a hold;
// six presses 400 ms apart are neither a hold nor few enough to choose.
test.each([
  [[], ['select']],
  [[40], ['select']],
  [[50], ['menu']],
  [[600], ['menu']],
  [[650], ['select']],
  [[400, 50, 50, 50, 50, 50, 50, 50], ['menu']],
  [[400, 400, 400, 400, 400], []]
])('presses %j ms apart give %j', (gaps, expected) => {
  vi.useFakeTimers();
  const answers: string[] = [];
  const tile = createTilePress({ select: () => answers.push('select'), menu: () => answers.push('menu'), phase() {} });
  tile.press();
  for (const gap of gaps) {
    vi.advanceTimersByTime(gap);
    tile.press();
  }
  vi.runAllTimers();
  expect(answers).toEqual(expected);
});

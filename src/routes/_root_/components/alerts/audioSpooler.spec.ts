import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { bindAudioElement, play, release, stopAll } from './audioSpooler.ts';

const vibrate = vi.fn();
let audio: { src: string; paused: boolean; ended: boolean; currentTime: number; play(): Promise<void>; pause(): void };
/** Files that the browser refuses to play. */
let refused: RegExp;

beforeEach(() => {
  vi.useFakeTimers();
  vi.stubGlobal('navigator', { vibrate });
  vibrate.mockClear();
  refused = /nothing/;
  audio = {
    src: '',
    paused: true,
    ended: false,
    currentTime: 0,
    async play() {
      if (refused.test(this.src)) throw new Error('NotAllowedError');
      this.paused = false;
    },
    pause() {
      this.paused = true;
    }
  };
  bindAudioElement(audio as unknown as HTMLAudioElement);
});
afterEach(() => {
  release();
  vi.unstubAllGlobals();
  vi.useRealTimers();
});

const isVibrating = () => vibrate.mock.calls.some(([pattern]) => pattern !== 0);

test('an alarm waits its delay, survives an interruption, and stops for good', async () => {
  play('routine', 5000);
  await vi.advanceTimersByTimeAsync(4999);
  expect(audio.src).toBe('');
  await vi.advanceTimersByTimeAsync(1);
  expect([audio.src, audio.paused]).toEqual(['/sounds/alarm-routine.mp3', false]);
  audio.pause();
  await vi.advanceTimersByTimeAsync(3000);
  expect(audio.paused).toBe(false);
  stopAll();
  await vi.advanceTimersByTimeAsync(60_000);
  expect([audio.paused, isVibrating()]).toEqual([true, false]);
});

test('an alarm that is stopped before its delay is over never starts', async () => {
  play('routine', 5000);
  await vi.advanceTimersByTimeAsync(2000);
  stopAll();
  await vi.advanceTimersByTimeAsync(60_000);
  expect([audio.src, isVibrating()]).toEqual(['', false]);
});

test('without its own sound an alarm takes the other one, without any it vibrates until it is stopped', async () => {
  refused = /ringtone/;
  play('note');
  await vi.advanceTimersByTimeAsync(0);
  expect([audio.src, isVibrating()]).toEqual(['/sounds/alarm-routine.mp3', false]);
  refused = /./;
  play('note');
  await vi.advanceTimersByTimeAsync(6000);
  expect(vibrate.mock.calls.filter(([pattern]) => pattern !== 0)).toHaveLength(3);
  stopAll();
  vibrate.mockClear();
  await vi.advanceTimersByTimeAsync(60_000);
  expect(vibrate).not.toHaveBeenCalled();
});

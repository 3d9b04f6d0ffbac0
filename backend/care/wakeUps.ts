// One queue of all due times, earliest first, and the one timer that waits for its head.
import type { Clock } from '../clock.ts';
import { passOverBroken } from '../passOver.ts';
import { isPassing, pause } from './attempts.ts';

type WakeUp = { time: number; id: string };

class Queue {
  readonly #heap: WakeUp[] = [];

  get first(): WakeUp | undefined {
    return this.#heap[0];
  }

  add(entry: WakeUp) {
    const heap = this.#heap;
    let index = heap.push(entry) - 1;
    for (let parent; index && heap[(parent = (index - 1) >> 1)]!.time > entry.time; index = parent) {
      heap[index] = heap[parent]!;
    }
    heap[index] = entry;
  }

  take(): WakeUp | undefined {
    const heap = this.#heap;
    const [first, last] = [heap[0], heap.pop()];
    if (!heap.length || !last) return first;
    let index = 0;
    for (let child; (child = 2 * index + 1) < heap.length; index = child) {
      if (child + 1 < heap.length && heap[child + 1]!.time < heap[child]!.time) child++;
      if (heap[child]!.time >= last.time) break;
      heap[index] = heap[child]!;
    }
    heap[index] = last;
    return first;
  }
}

/** A machine that slept, or a busy one, is late. What is later than this happens now, and not in the past. */
const onTime = 60_000;
/** Answers of people get their turn between the alarms of a busy minute. */
const slice = 40;

/** `run` may be called for a time that no longer holds, and has to look that up. */
export function createWakeUps(clock: Clock, run: (id: string, at: Date) => void) {
  const queue = new Queue();
  let timer: NodeJS.Timeout | undefined;
  let timerAt = Infinity;
  let isClosed = false;

  function runFirst(at: number) {
    const { id } = queue.take()!;
    passOverBroken(`the alarm ${id}`, () => {
      try {
        run(id, new Date(at));
      } catch (error) {
        if (isPassing(error)) queue.add({ id, time: clock.now().getTime() + pause });
        throw error;
      }
    });
  }

  function wait() {
    const next = queue.first?.time ?? Infinity;
    if (isClosed || next >= timerAt) return;
    clearTimeout(timer);
    timerAt = next;
    // Timers stand still while the machine sleeps, so it looks at the clock now and then.
    timer = setTimeout(runDue, Math.min(Math.max(0, next - clock.now().getTime()), onTime));
  }

  function runDue() {
    const started = Date.now();
    timerAt = Infinity;
    for (let now; (now = clock.now().getTime()) >= (queue.first?.time ?? Infinity) && Date.now() - started < slice;) {
      const { time } = queue.first!;
      runFirst(now - time > onTime ? now : time);
    }
    wait();
  }

  // When the clock is moved on, what was due in between happens as if at its own time.
  clock.onAdvance(() => {
    const now = clock.now().getTime();
    while (!isClosed && queue.first && queue.first.time <= now) runFirst(queue.first.time);
    timerAt = Infinity;
    wait();
  });

  return {
    add(id: string, at: Date) {
      queue.add({ time: at.getTime(), id });
      wait();
    },
    close() {
      isClosed = true;
      clearTimeout(timer);
    }
  };
}

// @vitest-environment node
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { openJournal } from './journal.ts';
import { createOutbox } from './local/outbox.ts';
import { createPush } from './push.ts';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

it('reaches every page on the token, and keeps a message for one that is away less than a minute', () => {
  const outbox = createOutbox(() => new Date());
  const push = createPush(outbox, openJournal(null));
  const got: string[] = [];
  const open = (page: string) =>
    push.register('token', 'phone', (text) =>
      got.push(`${page} ${(JSON.parse(text) as { data: { type: string } }).data.type}`)
    );
  const send = (type: string) => push.send('token', { data: { type } });

  const closers = [open('first'), open('second')];
  send('routine-alert');
  for (const close of closers) close();
  send('too-old');
  vi.advanceTimersByTime(50_000);
  send('still-good');
  vi.advanceTimersByTime(50_000);
  open('third');
  open('fourth');

  // Its person has signed out.
  push.forget('token');
  send('returned');
  expect(got).toEqual(['first routine-alert', 'second routine-alert', 'third still-good']);
  expect(outbox.list().map(({ to, text }) => [to, text])).toEqual([
    ['phone', 'still-good'],
    ['phone', 'too-old'],
    ['phone', 'routine-alert']
  ]);
  push.close();
});

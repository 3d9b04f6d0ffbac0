/*
 * Checks what becomes of a caught value once it is reported: it turns into a ClientError, goes out
 * on the event bus, and lands in the log store, the console and, on request, a dialog. The tests
 * share one `report` function bound to a place, and read the outcome from a bus listener, the
 * stores and a console spy. Those stores belong to their modules, so their content outlives a test
 * unless it is cleared.
 */
import { get } from 'svelte/store';
import { afterEach, beforeEach, expect, test, vi, type MockInstance } from 'vitest';
import { isNavigating } from '../stores/config.ts';
import { dialogs } from '../stores/dialog.ts';
import { eventBus, type ActionReport } from '../stores/eventBus.ts';
import { logs } from '../stores/log.ts';
import { ClientError, errorReporter } from './clientError.ts';

let reports: ActionReport[] = [];
let print: MockInstance;
const report = errorReporter('src/place');

// Vitest runs the returned function after each test, so neither the listener nor its reports and
// log entries reach the next one.
beforeEach(() => {
  print = vi.spyOn(console, 'error').mockReturnValue();
  const stop = eventBus.on('sendActionError', (sent) => reports.push(sent));
  return () => {
    stop();
    reports = [];
    logs.set([]);
  };
});
afterEach(() => vi.restoreAllMocks());

test('is sent and logged once, with every place that it passed', () => {
  const inner = report('boom', 'save', undefined, { params: { id: 7 } });
  // Wrapping a reported error keeps the innermost place as its own and only appends the outer one
  // to the stack trace.
  const outer = new ClientError({ error: inner, filePath: 'src/outer', functionName: 'handleSave' });

  expect(outer).toMatchObject({ message: 'boom', filePath: 'src/place', functionName: 'save', params: { id: 7 } });
  expect(outer.stackTrace.map((place) => place.functionName)).toEqual(['save', 'handleSave']);
  // No command was passed, so it comes from the function name: 'save' gives 'SAVE'.
  expect(reports).toEqual([expect.objectContaining({ group: 'SYSTEM_ERRORS', command: 'SAVE', value: 'boom' })]);
  expect(get(logs)).toHaveLength(1);
  expect(print).toHaveBeenCalledTimes(2);
});

test('shows the text of a string key, and nothing while a page is left', () => {
  isNavigating.set(true);
  const options = { showErrorDialog: true, useGeneralErrorDialog: false };
  const left = report(new Error('SHARED.HINTS.no_internet_connection'), 'load', 'LOAD', options);
  expect([left.message, get(logs), get(dialogs)]).toEqual(['No internet connection.', [], []]);

  isNavigating.set(false);
  // The same error again: having been held back during navigation, it must still be logged and
  // shown now.
  report(left, 'load', 'LOAD', options);
  expect(get(logs)).toHaveLength(1);
  expect(get(dialogs)).toMatchObject([{ type: 'info', description: left.message, infoDialog: { type: 'error' } }]);
  expect(reports).toHaveLength(1);
});

test('keeps secrets out of the report, the log and the console', () => {
  const params = {
    email: 'a@b.c',
    newPassword: 's3cret',
    nested: [{ pin: 's3cret', idToken: 's3cret' }],
    code: 's3cret'
  };
  const error = report(Object.assign(new Error('no'), { config: { data: 's3cret' } }), 'signIn', 'SIGN_IN', { params });
  const everything = JSON.stringify([error, reports, get(logs), print.mock.calls]);
  // Proves that the params are in the searched text, without which the next check could pass on
  // nothing.
  expect(everything).toContain('a@b.c');
  expect(everything).not.toContain('s3cret');
});

const circular: Record<string, unknown> = { name: 'one' };
circular.self = circular;

test.for([
  ['nothing', undefined],
  ['an object that throws', Object.defineProperty({}, 'message', { get: () => circular.boom!.toString() })],
  ['a frozen error', Object.freeze(new Error('frozen'))]
] as const)('never fails, whatever was caught: %s', ([, error]) => {
  // JSON.stringify throws on a circular object and on a bigint.
  expect(report(error, 'work', 'WORK', { params: { circular, window, big: 1n } }).message).toMatch(/wrong|frozen/);
  expect(reports).toHaveLength(1);
});

test('survives a listener that fails, without reporting about reporting', () => {
  const stop = eventBus.on('sendActionError', () => {
    throw new Error('listener');
  });
  expect(report('boom', 'save').message).toBe('boom');
  stop();
  // The bound catches a loop in which each failed report causes another.
  expect(print.mock.calls.length).toBeLessThan(5);
});

test('keeps the newest 500 entries of the page beside those of the native side', () => {
  const entry = { type: 'info', functionName: '', filePath: '', params: {}, metadata: {} } as const;
  logs.set([{ ...entry, id: 'native', createdAt: new Date(), description: 'native', isNative: true }]);
  logs.update((list) => [
    ...list,
    ...Array.from({ length: 500 }, (_, index) => ({ ...entry, id: `${index}`, createdAt: '', description: '' }))
  ]);
  report('newest', 'save');
  const ids = get(logs).map((one) => one.id);
  // 1 native and 500 page entries plus the newest make 502; page entry '0' drops out, leaving 501.
  expect([ids.length, ids[0], ids[1], get(logs).at(-1)?.description]).toEqual([501, 'native', '1', 'newest']);
});
